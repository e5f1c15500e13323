import { trimmedText } from "../../../config/read-fields.ts"
import { secretRefused } from "../channel.ts"

type Login = { appId: string; appSecret: string }

const feishu = () => process.env.BRANTLIX_FEISHU_URL ?? "https://open.feishu.cn"
const lark = () => process.env.BRANTLIX_LARK_URL ?? "https://open.larksuite.com"

/** The ids of apps that Feishu has rejected and Lark accepted. */
const larkAppIds = new Set<string>()

/**
 * Returns the URL of the service that an app belongs to. Lark is Feishu for the rest of the world, with apps of its
 * own, and people enter both in the same form. Unless `domain` is set, the login is tried with Feishu, and then with
 * Lark.
 */
export async function serviceOf(login: Login, domain: unknown): Promise<string> {
  const named = trimmedText(domain)?.toLowerCase()
  const isLarks = named
    ? named === "lark"
    : larkAppIds.has(login.appId) || (await detectService(login)) === "lark"
  return isLarks ? lark() : feishu()
}

/** Returns "feishu" also if neither knows the app: connecting to it then fails with the reason. */
async function detectService(login: Login): Promise<"feishu" | "lark"> {
  if (await acceptsLogin(feishu(), login).catch(() => true)) return "feishu"
  const isLarks = await acceptsLogin(lark(), login).catch(() => {
    // No `LoginRefused`, which would prevent a retry: Lark couldn't be reached, and may know the app.
    throw new Error(secretRefused("Feishu").message)
  })
  if (!isLarks) return "feishu"
  larkAppIds.add(login.appId)
  return "lark"
}

async function acceptsLogin(service: string, { appId, appSecret }: Login): Promise<boolean> {
  const response = await fetch(`${service}/open-apis/auth/v3/tenant_access_token/internal`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ app_id: appId, app_secret: appSecret }),
    signal: AbortSignal.timeout(10_000),
  })
  const { code } = (await response.json()) as { code?: number }
  return code === 0
}
