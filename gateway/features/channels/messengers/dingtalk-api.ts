import { notItsAnswer, secretRefused } from "../channel.ts"

type Login = { clientId: string; clientSecret: string }
type Answer = Record<string, string | undefined>

const refusals = ["authFailed", "invalidClientIdOrSecret"]

/** Requests to DingTalk, by the path of an interface or by the address that a message brings for its answers. */
export async function askDingTalk(path: string, body: object, accessToken?: string): Promise<Answer> {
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
  const answer = (await response.json().catch(() => undefined)) as Answer | undefined
  if (!answer) throw notItsAnswer("DingTalk", response.status)
  if (response.status === 401 || refusals.includes(answer.code ?? "")) throw secretRefused("DingTalk")
  // The address for answers says no with an ordinary answer.
  const { message = answer.errmsg, code = answer.errcode } = answer
  if (!response.ok && !message) throw notItsAnswer("DingTalk", response.status)
  if (!response.ok || answer.errcode) throw new Error(`DingTalk: ${message} (${code ?? response.status})`)
  return answer
}

export async function accessTokenOf({ clientId, clientSecret }: Login): Promise<string> {
  const { accessToken } = await askDingTalk("/v1.0/oauth2/accessToken", {
    appKey: clientId,
    appSecret: clientSecret,
  })
  return accessToken ?? ""
}

/** Writes to a group, or to a user by their id, without having been asked. */
export async function writeUnasked(login: Login, to: string, text: string) {
  const isGroup = to.startsWith("cid")
  const recipient = isGroup ? { openConversationId: to } : { userIds: [to] }
  const message = { msgKey: "sampleText", msgParam: JSON.stringify({ content: text }) }
  await askDingTalk(
    `/v1.0/robot/${isGroup ? "groupMessages/send" : "oToMessages/batchSend"}`,
    { robotCode: login.clientId, ...recipient, ...message },
    await accessTokenOf(login),
  )
}
