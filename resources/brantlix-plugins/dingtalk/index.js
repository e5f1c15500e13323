import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "dingtalk", channels: [channel("dingtalk")] }
