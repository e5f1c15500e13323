import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "wecom-brantlix-plugin", channels: [channel("wecom")] }
