import { useState } from "react"
import { SkillIcon } from "../skill-icon.tsx"

export function OfferIcon({ icon = "" }: { icon?: string }) {
  const [isBroken, setBroken] = useState(false)
  if (!icon.startsWith("http") || isBroken) return <SkillIcon icon={isBroken ? "📦" : icon || "📦"} />
  return (
    <img
      src={icon}
      alt=""
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setBroken(true)}
      className="size-[30px] shrink-0 rounded-lg bg-hover object-cover"
    />
  )
}
