import { foreignResponse, secretRefused } from "../channel.ts"

type Login = { clientId: string; clientSecret: string }
type DingTalkResponse = Record<string, string | undefined>

const refusals = ["authFailed", "invalidClientIdOrSecret"]

/** Sends a request to DingTalk. `path` belongs to its API, or is the URL for replies that a message brings. */
export async function requestDingTalk(
  path: string,
  body: object,
  accessToken?: string,
): Promise<DingTalkResponse> {
  const service = process.env.BRANTLIX_DINGTALK_URL ?? "https://api.dingtalk.com"
  const headers = {
    accept: "application/json",
    "content-type": "application/json",
    ...(accessToken && { "x-acs-dingtalk-access-token": accessToken }),
  }
  const signal = AbortSignal.timeout(15_000)
  const options = { method: "POST", headers, body: JSON.stringify(body), signal }
  const response = await fetch(new URL(path, service), options).catch(({ message, cause }) => {
    throw new Error(`DingTalk can't be reached: ${cause?.code ?? message}`)
  })
  const content = (await response.json().catch(() => undefined)) as DingTalkResponse | undefined
  if (!content) throw foreignResponse("DingTalk", response.status)
  if (response.status === 401 || refusals.includes(content.code ?? "")) throw secretRefused("DingTalk")
  // The URL for replies reports its errors with status 200.
  const { message = content.errmsg, code = content.errcode } = content
  if (!response.ok && !message) throw foreignResponse("DingTalk", response.status)
  if (!response.ok || content.errcode) throw new Error(`DingTalk: ${message} (${code ?? response.status})`)
  return content
}

export async function accessTokenOf({ clientId, clientSecret }: Login): Promise<string> {
  const { accessToken } = await requestDingTalk("/v1.0/oauth2/accessToken", {
    appKey: clientId,
    appSecret: clientSecret,
  })
  return accessToken ?? ""
}

/** Sends a message that is no reply, to a group or to a user by their id. */
export async function sendDirectly(login: Login, to: string, text: string) {
  const isGroup = to.startsWith("cid")
  const recipient = isGroup ? { openConversationId: to } : { userIds: [to] }
  const message = { msgKey: "sampleText", msgParam: JSON.stringify({ content: text }) }
  await requestDingTalk(
    `/v1.0/robot/${isGroup ? "groupMessages/send" : "oToMessages/batchSend"}`,
    { robotCode: login.clientId, ...recipient, ...message },
    await accessTokenOf(login),
  )
}
