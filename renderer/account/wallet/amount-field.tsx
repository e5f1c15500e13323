/*
 * Edits the wallet's customInput by typing or in steps, and starts the purchase on Enter. The
 * store holds the amount as a number, while this component keeps the typed text beside it. The
 * text is shown only as long as it stands for the stored amount, so a change from elsewhere, such
 * as a chosen offer, replaces it.
 */
import { Minus, Plus } from "lucide-react"
import { useState } from "react"
import { Button } from "../../ui/button.tsx"
import { Input } from "../../ui/input.tsx"
import { payableAmount } from "./price.ts"
import { canBuy } from "./wallet-state.ts"
import { useWalletStore } from "./wallet-store.ts"

export function AmountField({ noteId }: { noteId: string }) {
  const amount = useWalletStore(wallet => wallet.customInput)
  const isEnough = useWalletStore(canBuy)
  const { setCustomInput, startBuy } = useWalletStore.getState()
  // Emptied on blur, after which the field shows the stored number: "100." becomes "100".
  const [typed, setTyped] = useState("")
  // "100." equals 100, but the next digit needs the point.
  const isTyped = payableAmount(Number(typed)) === amount

  // Text that isn't a number changes nothing, so after "12" an added letter is dropped. An empty
  // field counts as 0 and passes, which lets the user clear it.
  const type = (text: string) => {
    const next = Number(text)
    if (Number.isNaN(next)) return
    setTyped(text.trim())
    setCustomInput(next)
  }
  // Reads the store at the click and rounds down to whole yuan, but not below the minimum. With a
  // minimum of 10, a step up from 12.5 gives 13 and a step down from 10 stays at 10. Without an
  // amount, counting begins at the minimum.
  const step = (change: number) => {
    const { customInput, minimumRecharge } = useWalletStore.getState()
    setCustomInput(Math.max(minimumRecharge, Math.floor((customInput ?? minimumRecharge) + change)))
  }
  return (
    <div className="flex gap-2">
      <span className="relative flex-1">
        <Input
          data-testid="recharge-amount-input"
          inputMode="decimal"
          placeholder="请输入充值金额"
          aria-label="充值金额"
          aria-describedby={noteId}
          // While the user types, "1" may be the beginning of "100".
          invalid={amount !== undefined && !isEnough && !isTyped}
          className="[&>input]:pl-[24px]"
          value={isTyped ? typed : String(amount ?? "")}
          onChange={event => type(event.target.value)}
          onBlur={() => setTyped("")}
          onKeyDown={event => {
            // While text is being composed with an input method, Enter confirms the composition
            // and must not buy.
            const isEnter = event.key === "Enter" && !event.nativeEvent.isComposing
            if (isEnter) startBuy()
          }}
        />
        <span aria-hidden className="absolute inset-y-0 left-2.5 flex items-center text-muted">
          ¥
        </span>
      </span>
      {[
        { label: "减少", icon: Minus, change: -1 },
        { label: "增加", icon: Plus, change: 1 },
      ].map(({ label, icon: Icon, change }) => (
        <Button
          key={label}
          variant="outline"
          size="icon"
          className="size-[30px]!"
          aria-label={label}
          onClick={() => step(change)}
        >
          <Icon size={16} aria-hidden />
        </Button>
      ))}
    </div>
  )
}
