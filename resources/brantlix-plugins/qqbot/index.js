import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "qqbot", channels: [channel("qqbot")] }
