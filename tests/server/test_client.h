#pragma once
#include <gtest/gtest.h>

#include <asio.hpp>

#include <map>
#include <string>

#include "net/message_id.h"
#include "net/packet.h"
#include "net/request.h"
#include "server/account.pb.h"
#include "server/game_server.h"

/// A client of the game server for tests. Reading blocks until the expected message arrives.
class TestClient {
   public:
    explicit TestClient(const GameServer& server) { mSocket.connect({asio::ip::address_v4::loopback(), server.port()}); }
    static std::string frame(messageID id, std::string_view body = {}) {
        return makePacket(static_cast<uint16_t>(id), body);
    }
    void sendBytes(std::string_view bytes) { asio::write(mSocket, asio::buffer(bytes)); }

    /// Returns the body of the next message with this id. Messages that arrive before it are kept in `otherPackets`.
    std::string waitFor(messageID id) {
        for (;;) {
            std::array<char, PacketHeader::Size> bytes;
            asio::read(mSocket, asio::buffer(bytes));
            const PacketHeader header({bytes.data(), bytes.size()});
            std::string body(header.length, '\0');
            asio::read(mSocket, asio::buffer(body));
            const auto got = static_cast<messageID>(header.id);
            if (got == id) return body;
            otherPackets[got] = body;
        }
    }
    /// Returns the latest push with this id that was kept, or waits for the next one.
    template <class Push>
    Push lastPush(messageID id) {
        Push message;
        const auto kept = otherPackets.extract(id);
        EXPECT_TRUE(message.ParseFromString(kept ? kept.mapped() : waitFor(id)));
        return message;
    }
    template <class Reply>
    Reply request(messageID id, const google::protobuf::Message& request = msg::cPlayer()) {
        sendBytes(frame(id, request.SerializeAsString()));
        Reply reply;
        EXPECT_TRUE(reply.ParseFromString(waitFor(replyTo(id))));
        return reply;
    }
    msg::sLogin signIn(const std::string& code) {
        msg::cLogin request;
        request.set_code(code);
        return this->request<msg::sLogin>(messageID::Clogin, request);
    }
    /// Signs in as a client that was just started: it has no data yet and requests all lists.
    void signInAsNewClient(const std::string& code) {
        signIn(code);
        sendBytes(frame(messageID::Cplayer) + frame(messageID::CguideList));
        waitFor(messageID::Splayer);
        waitFor(messageID::SguideList);
    }
    /// Reads until the server closes the connection.
    void waitForClose() {
        std::error_code error;
        std::array<char, 4096> bytes;
        while (!error) mSocket.read_some(asio::buffer(bytes), error);
    }

    std::map<messageID, std::string> otherPackets;

   private:
    asio::io_context mContext;
    asio::ip::tcp::socket mSocket{mContext};
};
