import { channel } from "brantlix/plugin-sdk/channels"

export default { id: "whatsapp", channels: [channel("whatsapp")] }
