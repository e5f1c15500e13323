/*
 * Shows a fixed Chinese text about signing in, next to the form on the sign-in page. It has no
 * state, no props and no link to the store, so it can be changed without affecting the sign-in.
 * The page repeats the icon and name above the card for windows in which this panel is hidden.
 */
import { Check } from "lucide-react"
import icon from "../../../resources/icons/icon.svg"

/**
 * Each text is also the React key of its list item, so no two may be the same.
 */
const points = ["API Key 安全存储在本机", "自动同步默认模型与 provider", "无需手动访问后端接口"]

/** The advantages of signing in. Hidden in a narrow window. */
export const SidePanel = () => (
  <aside
    lang="zh"
    className="hidden w-[400px] shrink-0 overflow-y-auto border-r border-line bg-sidebar px-[40px] pt-[clamp(72px,calc(50vh-290px),160px)] pb-8 lg:block"
  >
    <div className="flex items-center gap-3">
      <img src={icon} alt="" className="size-[40px]" />
      <div>
        <div className="font-semibold">Tessro</div>
        <div className="text-[13px] text-muted">Brantlix desktop client</div>
      </div>
    </div>
    <h2 className="mt-[32px] font-semibold">LUMARIXAI 授权</h2>
    <p className="mt-1.5">登录一次，客户端自动完成运行时配置。</p>
    <p className="mt-1.5 text-[13px] leading-[21px] text-pretty text-muted">
      支持账号密码、手机验证码、微信扫码三种登录方式。登录成功后会保存 API Key，并自动创建 LumarixAI
      provider。
    </p>
    <ul className="mt-5 flex flex-col gap-2 text-[13px] leading-[20px] text-muted">
      {points.map(point => (
        <li key={point} className="flex gap-2">
          <Check size={14} aria-hidden className="mt-[3px] shrink-0 text-faint" />
          {point}
        </li>
      ))}
    </ul>
  </aside>
)
