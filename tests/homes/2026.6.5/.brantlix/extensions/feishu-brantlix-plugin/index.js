import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "brantlix-lark", channels: [channel("feishu")] }
