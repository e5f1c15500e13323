import type { Messenger } from "./messenger.ts"
import { removeWeChatFiles } from "./wechat-files.ts"

export const wechat: Messenger = { id: "brantlix-weixin", removeLogins: removeWeChatFiles }
