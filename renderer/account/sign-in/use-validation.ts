import { toast } from "sonner"
import { useFormErrors } from "../../ui/use-form-errors.ts"
import { inChinese } from "../in-chinese.tsx"

const phonePattern = /^1[3-9]\d{9}$/

/**
 * Validates a form. `check` shows the first fault, in the given fields or in all, and returns whether there is none.
 */
export function useValidation<Name extends string>(faults: Partial<Record<Name, string | false>>) {
  const { of, find } = useFormErrors(faults)
  const check = (...names: Name[]): boolean => {
    const fault = find(names.length ? names : undefined)
    if (fault) toast.error(inChinese(fault))
    return !fault
  }
  return { faultOf: of, check }
}

export function phoneFault(phone: string): string | false {
  if (!phone.trim()) return "请输入手机号"
  return !phonePattern.test(phone.trim()) && "手机号格式不正确"
}

export const codeFault = (code: string): string | false => !code.trim() && "请输入验证码"
