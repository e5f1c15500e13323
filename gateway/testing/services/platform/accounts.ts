import type { FakeResponse, ReceivedRequest } from "../http-service.ts"
import { captchaImage } from "./captcha-image.ts"

/** An account that can sign in. */
export interface Person {
  userId: number
  userName: string
  password: string
  phone: string
  nickName: string
  apiKey: string
  /** Whether this is a company's own account, to which the accounts of its staff belong. */
  isMaster: boolean
}

export const done = { code: 200, msg: "操作成功" }
export const refusal = (msg: string) => ({ code: 500, msg })

/** What the captcha image asks for. */
export const captchaAnswer = "7"
/** The code in every text message. */
export const messageCode = "583921"

/** The routes for signing in and for registering. None of them needs an API key. */
export function openAccounts(people: Person[]) {
  let lastId = 0
  const open = new Set<string>()
  const newId = () => {
    const uuid = `uuid-${++lastId}`
    open.add(uuid)
    return uuid
  }
  const withKey = (person: Person | undefined, otherwise: string) =>
    person ? { ...done, apiKey: person.apiKey } : refusal(otherwise)
  const isRightMessage = ({ uuid, code }: ReceivedRequest["body"]) => open.has(uuid) && code === messageCode
  const byPhone = (phone: string) => people.find(person => person.phone === phone)
  function register(phone: string, nickName: string): Person {
    const userId = 100 + people.length
    const person = {
      userId,
      userName: phone,
      password: "",
      phone,
      nickName,
      apiKey: `lmx-new-${userId}-0123456789`,
      isMaster: true,
    }
    people.push(person)
    return person
  }

  const routes: Record<string, (asked: ReceivedRequest) => FakeResponse> = {
    "/captchaImage": () => ({ ...done, captchaEnabled: true, img: captchaImage, uuid: newId() }),
    "/sendPhoneMessage": () => ({ ...done, data: { uuid: newId() } }),
    "/login"({ body }) {
      // Each captcha is valid for one try.
      if (!open.delete(body.uuid) || body.code !== captchaAnswer) return refusal("验证码错误")
      const person = people.find(({ userName, phone }) => [userName, phone].includes(body.username))
      return withKey(person?.password === body.password ? person : undefined, "用户不存在/密码错误")
    },
    "/phoneLogin": ({ body }) =>
      isRightMessage(body) ? withKey(byPhone(body.phone), "该手机号未注册") : refusal("短信验证码错误"),
    "/ai/user/registerByPhone"({ body }) {
      if (!isRightMessage(body)) return refusal("短信验证码错误")
      if (byPhone(body.phone)) return refusal("该手机号已注册")
      register(body.phone, body.nickName)
      return done
    },
  }
  return {
    routes,
    isRightMessage,
    /** Returns the account with this phone number, and creates it if there is none. */
    personAt: (phone: string, nickName: string) => byPhone(phone) ?? register(phone, nickName),
  }
}
