import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "discord", channels: [channel("discord")] }
