import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "feishu-brantlix-plugin", channels: [channel("feishu")] }
