import type { NormalizedMessage } from "@larksuiteoapi/node-sdk"
import type { BaseMessage } from "@wecom/aibot-node-sdk"
import type { Message } from "discord.js"
import { expect, test } from "vitest"
import { type DingTalkMessage, incomingOf as ofDingTalk } from "./dingtalk-message.ts"
import { incomingOf as ofDiscord } from "./discord-message.ts"
import { incomingOf as ofFeishu } from "./feishu-message.ts"
import { incomingOf as ofQq } from "./qqbot-message.ts"
import { incomingOf as ofWeCom } from "./wecom-message.ts"

const image = { contentType: "image/png", content_type: "image/png" }

test.each([
  [
    "DingTalk",
    (words: string) =>
      ofDingTalk({
        msgtype: "richText",
        conversationType: "1",
        content: { richText: [{ text: words }, { downloadCode: "a" }] },
      } as DingTalkMessage),
  ],
  [
    "Discord",
    (content: string) =>
      ofDiscord(
        {
          content,
          author: { id: "42" },
          client: { user: { id: "1" } },
          attachments: new Map([["7", image]]),
        } as unknown as Message,
        { dmPolicy: "open" },
      ),
  ],
  [
    "Feishu",
    (words: string) =>
      ofFeishu({
        chatType: "p2p",
        rawContentType: "post",
        content: `${words}\n![image](img_v3_a-b)`,
        resources: [{ type: "image", fileKey: "img_v3_a-b" }],
      } as NormalizedMessage),
  ],
  [
    "QQ",
    (content: string) =>
      ofQq("C2C_MESSAGE_CREATE", { content, author: { user_openid: "42" }, attachments: [image] }),
  ],
  [
    "WeCom",
    (content: string) =>
      ofWeCom({
        msgtype: "mixed",
        from: { userid: "42" },
        mixed: { msg_item: [{ msgtype: "text", text: { content } }, { msgtype: "image" }] },
      } as unknown as BaseMessage),
  ],
])("%s: an image's caption is received, and an image without one has no text", async (_, incoming) => {
  expect((await incoming("What is this?"))?.text).toBe(
    "What is this?\n\n(A picture came with this message. You can't see it.)",
  )
  expect((await incoming(""))?.text).toBeFalsy()
})
