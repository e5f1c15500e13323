import type { Messenger } from "./messenger.ts"

/** Tessro doesn't offer these messengers, but shows and deletes what was written into the configuration by hand. */
export const messengersNotOffered: Messenger[] = [
  { id: "signal", credential: { key: "phoneNumber" } },
  { id: "imessage", credential: { key: "serverUrl" } },
  { id: "matrix", credential: { key: "accessToken", isSecret: true } },
  { id: "line", credential: { key: "channelAccessToken", isSecret: true } },
  { id: "msteams", credential: { key: "appId" } },
  { id: "googlechat", credential: { key: "serviceAccountKey", isSecret: true } },
  { id: "mattermost", credential: { key: "botToken", isSecret: true } },
]
