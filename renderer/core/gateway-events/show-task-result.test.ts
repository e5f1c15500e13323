import { toast } from "sonner"
import { expect, test, vi } from "vitest"
import { showTaskResult } from "./show-task-result.ts"

test("a task result stays until the user returns to the window, and then disappears after a while", () => {
  const page = new EventTarget()
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page))
  let hasFocus = false
  vi.stubGlobal("requestAnimationFrame", () => {})
  vi.stubGlobal("document", { hasFocus: () => hasFocus })
  const shown = () =>
    Object.fromEntries(
      toast
        .getToasts()
        .map(notice => ["title" in notice && notice.title, "duration" in notice && notice.duration]),
    )

  for (const text of ["Nothing", "Rain"]) showTaskResult(text, { id: "weather" })
  showTaskResult("Three orders", { id: "shop" })
  showTaskResult("No mail", { id: "mail" })
  expect(shown()).toEqual({ Rain: Infinity, "Three orders": Infinity, "No mail": Infinity })
  toast.dismiss("mail")
  hasFocus = true
  page.dispatchEvent(new Event("focus"))
  showTaskResult("Sun", { id: "weather" })
  // Undefined stands for the default duration.
  expect(shown()).toEqual({ Sun: undefined, "Three orders": undefined })
})
