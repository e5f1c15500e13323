import { toast } from "sonner"
import { inChinese } from "../in-chinese.tsx"

const phonePattern = /^1[3-9]\d{9}$/

/** Each rule is a fault and whether it is there. Tells the first one, and answers whether there was none. */
export function checkFields(...rules: [isFaulty: boolean, fault: string][]): boolean {
  const fault = rules.find(([isFaulty]) => isFaulty)?.[1]
  if (fault) toast.error(inChinese(fault))
  return !fault
}

export const phoneRules = (phone: string): [boolean, string][] => [
  [!phone.trim(), "请输入手机号"],
  [!phonePattern.test(phone.trim()), "手机号格式不正确"],
]

export const codeRule = (code: string): [boolean, string] => [!code.trim(), "请输入验证码"]
