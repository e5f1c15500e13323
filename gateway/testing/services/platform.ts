import { completion, startProvider } from "../provider.ts"
import { type FakeResponse, type ReceivedRequest, startHttpService } from "./http-service.ts"
import { captchaAnswer, done, messageCode, openAccounts, type Person } from "./platform/accounts.ts"
import { mediaResponse } from "./platform/media.ts"
import { openRecords } from "./platform/records.ts"
import { openShop } from "./platform/shop.ts"
import { openWechat } from "./platform/wechat-sign-in.ts"

/**
 * An `FakeResponse` replaces the usual response: `{ code: 500, msg }` rejects the request, `{ status: 503 }` is an HTTP
 * error.
 */
type Behaviour = "obey" | "wait" | FakeResponse | ((asked: ReceivedRequest) => FakeResponse)

const prefix = "/prod-api"

/** Starts a fake LumarixAI platform: accounts, credit, records, and a model provider. */
export async function startPlatform(changes: Partial<Person> = {}) {
  const person: Person = {
    userId: 42,
    userName: "tessro",
    password: "tessro-password",
    phone: "13800138000",
    nickName: "晨光科技",
    apiKey: "lmx-0123456789abcdef",
    isMaster: true,
    ...changes,
  }
  const people = [person]
  const catalog = [
    { dictValue: "lumarix-large", dictLabel: "Lumarix Large", status: "0" },
    { dictValue: "lumarix-small", dictLabel: "Lumarix Small", status: "0", isDefault: "Y" },
    { dictValue: "lumarix-old", dictLabel: "Lumarix Old", status: "1" },
  ]
  const asked: ReceivedRequest[] = []
  const behaviours = new Map<string, Behaviour>()
  const waiting: (() => void)[] = []
  const url = () => service.url

  const provider = await startProvider({
    events: [...completion.text("Hello from", " LumarixAI."), completion.end()],
  })
  const accounts = openAccounts(people)
  const wechat = openWechat(url, person, accounts)
  const { routes: shopRoutes, ...shop } = openShop(url)
  const service = await startHttpService(respondTo)
  const publicRoutes: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    ...accounts.routes,
    ...wechat.routes,
  }
  const keyRoutes: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    ...shopRoutes,
    ...openRecords(url, whoAsks),
    "/getInfo": asked => ({ ...done, ...profile(whoAsks(asked)!) }),
    "/system/dict/data/type/sys_openai_chat_model": () => ({ ...done, data: catalog }),
  }

  function whoAsks({ headers }: ReceivedRequest) {
    const key = headers["x-api-key"] ?? headers.authorization?.replace("Bearer ", "")
    return people.find(({ apiKey }) => apiKey === key)
  }

  async function respondTo(request: ReceivedRequest): Promise<FakeResponse> {
    const { pathname } = new URL(request.path, "http://platform")
    if (!pathname.startsWith(`${prefix}/`)) return respondOutside(request, pathname)
    const path = pathname.slice(prefix.length)
    asked.push({ ...request, path: request.path.slice(prefix.length) })
    while (behaviours.get(path) === "wait") await new Promise<void>(resolve => waiting.push(resolve))
    const behaviour = behaviours.get(path) ?? "obey"
    if (typeof behaviour === "function") return behaviour(request)
    if (typeof behaviour === "object") return behaviour
    if (publicRoutes[path]) return publicRoutes[path](request)
    if (!whoAsks(request)) return { status: 401, code: 401, msg: "API Key 无效" }
    if (path.startsWith("/v1/")) return passOn(request, path)
    return keyRoutes[path]?.(request) ?? { status: 404, code: 404, msg: `No such path: ${path}` }
  }

  function respondOutside(request: ReceivedRequest, path: string): FakeResponse {
    const [, place, orderNo] = path.split("/")
    if (place === "pay") return { paid: shop.pay(orderNo) }
    return wechat.outside[path]?.(request) ?? mediaResponse(path) ?? { status: 404 }
  }

  const passOn = ({ method, headers, body }: ReceivedRequest, path: string) =>
    fetch(provider.url + path, {
      method,
      headers: { "content-type": "application/json", authorization: headers.authorization ?? "" },
      body: method === "GET" ? undefined : JSON.stringify(body),
    })

  return {
    url: service.url,
    /** Environment variables that make the application connect to it. */
    env: {
      TESSRO_LUMARIX_BASE_URL: service.url,
      TESSRO_WECHAT_LOGIN_SCRIPT: `${service.url}/wechat/login.js`,
      TESSRO_LUMARIX_TRANSFER_IMAGE: `${service.url}/media/bank-details.svg`,
    },
    person,
    people,
    captchaAnswer,
    messageCode,
    /** The rows of the model catalog. Tests can change them. */
    catalog,
    provider,
    /**
     * `orders`, the `shop` with balance and rate, and `pay`, which marks an order as paid (the last one by default).
     */
    ...shop,
    /** Confirms a sign-in, as the user does on the phone. */
    confirmWechat: wechat.confirm,
    /** All requests below "/prod-api", with the path behind that. */
    asked,
    timesAsked: (path: string) => asked.filter(({ path: other }) => other.split("?")[0] === path).length,
    /** Sets how it responds to a path from now on, also to the requests that it has left open. */
    respondWith(path: string, behaviour: Behaviour) {
      behaviours.set(path, behaviour)
      for (const goOn of waiting.splice(0)) goOn()
    },
    breakDown: service.breakDown,
    close() {
      service.close()
      provider.close()
    },
  }
}

const profile = ({ userId, userName, phone, nickName, apiKey }: Person) => ({
  user: { apiKey, userId, userName, nickName, phonenumber: phone, email: "", dept: { deptName: "研发部" } },
  company: { name: nickName },
  roles: ["common"],
})

// Started directly, it serves somebody who tries out the pages.
if (import.meta.main) {
  const { env, url, person } = await startPlatform()
  const variables = Object.entries(env).map(([name, value]) => `${name}=${value}`)
  console.log(`The platform is at ${url}. Start Tessro with it:

${variables.join(" \\\n")} \\
npm start

Account ${person.userName}, password ${person.password}, captcha ${captchaAnswer}
Phone ${person.phone}, code ${messageCode}; any other phone can register
An order is paid when ${url}/pay/order-1 opens (then order-2 and so on)`)
}
