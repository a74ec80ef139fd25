#include "platform/system/process.h"

#include <csignal>
#include <thread>

#include "game_test.h"

struct ProcessTest : GameTest {};

TEST_F(ProcessTest, IsKilledWithItsOwner) {
    int id = 0;
    {
        Process program({"/bin/sh", "-c", "echo \"$1\"; exec sleep 1000", "sh", "$(no) command; 'at all"});
        EXPECT_EQ(program.readLine(), "$(no) command; 'at all");
        id = program.id();
    }
    EXPECT_NE(kill(id, 0), 0);
    EXPECT_EQ(Process({"/bin/sh", "-c", "exit 3"}).wait(), 3);
    EXPECT_THROW(Process({"/no/program"}), IoError);
}

TEST_F(ProcessTest, DetachedProcessReportsSuccess) {
    std::map<std::string, bool> fine;
    for (const std::string command : {"exit 0", "exit 3", "sleep 3"})
        startDetached({"/bin/sh", "-c", command}, [&fine, command](bool isFine) { fine[command] = isFine; });
    while (fine.size() < 3) {
        frames(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    EXPECT_EQ(fine, (std::map<std::string, bool>{{"exit 0", true}, {"exit 3", false}, {"sleep 3", true}}));
}
