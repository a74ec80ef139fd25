#include "platform/machine/process.h"

#include <csignal>
#include <thread>

#include "game_test.h"
#include "platform/files/storage.h"

struct ProcessTest : GameTest {};

TEST_F(ProcessTest, EndsWithItsOwner) {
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

TEST_F(ProcessTest, GoesOnByItself) {
    startAlone({"/bin/sh", "-c", "echo $PPID >\"$1.new\"; mv \"$1.new\" \"$1\"", "sh", path("parent")});
    while (!fileExists(path("parent"))) std::this_thread::yield();
    EXPECT_NE(*readFile(path("parent")), std::to_string(getpid()) + "\n");
}
