import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "wecom", channels: [channel("wecom")] }
