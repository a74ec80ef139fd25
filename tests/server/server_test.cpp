#include "server/game_server.h"

#include <asio.hpp>

#include "game_test.h"
#include "net/message_id.h"
#include "server/account.pb.h"

using asio::ip::tcp;

namespace {
/// A client's side of the line, which waits for what it wants to read.
class Client {
   public:
    explicit Client(const GameServer& server) {
        mSocket.connect({asio::ip::address_v4::loopback(), server.port()});
    }
    void sendBytes(std::string_view bytes) { asio::write(mSocket, asio::buffer(bytes)); }
    static std::string frame(messageID id, std::string_view body = {}) {
        std::string bytes;
        for (const int shift : {8, 0}) bytes += static_cast<char>(static_cast<int>(id) >> shift);
        for (const int shift : {24, 16, 8, 0}) bytes += static_cast<char>(body.size() >> shift);
        return bytes.append(body);
    }
    void send(messageID id, const google::protobuf::Message& request = msg::cPlayer()) {
        sendBytes(frame(id, request.SerializeAsString()));
    }
    /// The next frame of this id; those before it are kept in `others`.
    std::string wait(messageID id) {
        for (;;) {
            std::array<uint8_t, 6> header;
            asio::read(mSocket, asio::buffer(header));
            std::string body(size_t{header[2]} << 24 | header[3] << 16 | header[4] << 8 | header[5], '\0');
            asio::read(mSocket, asio::buffer(body));
            const auto got = static_cast<messageID>(header[0] << 8 | header[1]);
            if (got == id) return body;
            others[got] = body;
        }
    }
    template <class Reply>
    Reply ask(messageID id, const google::protobuf::Message& request = msg::cPlayer()) {
        send(id, request);
        Reply reply;
        EXPECT_TRUE(reply.ParseFromString(wait(static_cast<messageID>(static_cast<int>(id) + 1))));
        return reply;
    }
    msg::sLogin signIn(const std::string& code) {
        msg::cLogin request;
        request.set_code(code);
        return ask<msg::sLogin>(messageID::Clogin, request);
    }
    bool closed() {
        std::error_code error;
        char byte = 0;
        mSocket.read_some(asio::buffer(&byte, 1), error);
        return !!error;
    }

    std::map<messageID, std::string> others;

   private:
    asio::io_context mContext;
    tcp::socket mSocket{mContext};
};
}  // namespace

class ServerTest : public GameTest {
   protected:
    const std::string tables = PROJECT_DIR "/content/tables";
};

TEST_F(ServerTest, SignsANewPlayerIn) {
    GameServer server(tables, path("accounts"));
    Client client(server);
    const msg::sLogin login = client.signIn("u1@u1");
    EXPECT_EQ(login.result(), 0);
    EXPECT_EQ(login.isnew(), 0);
    EXPECT_EQ(login.regeditstate(), 0);
    EXPECT_GT(login.playerid(), 0);

    msg::cCreateName name;
    name.set_nickname("云中客");
    EXPECT_EQ(client.ask<msg::sCreateName>(messageID::CcreateName, name).result(), msg::ok);
    EXPECT_EQ(client.ask<msg::sPlayer>(messageID::Cplayer).nickname(), "云中客");
    for (const int list : {17001, 2001, 3001, 5001, 6001, 8001, 9001, 11001, 12001, 13001, 16001, 14001, 10001, 15001,
                           18001, 7001, 19001, 13013}) {
        client.send(static_cast<messageID>(list));
        client.wait(static_cast<messageID>(list + 1));
    }
    EXPECT_EQ(client.ask<msg::sHeart>(messageID::Cheart).time(), server.time());
}
