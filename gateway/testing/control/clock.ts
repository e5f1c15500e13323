/*
 * Polls the control file every 100 ms and passes on `clockOffsetMs` when it differs from the last
 * value.
 */
import { setClockOffset } from "../../features/cron/clock.ts"
import { testControl } from "./test-control.ts"

export function followOffset() {
  let known = 0
  const follow = () => {
    const { clockOffsetMs = 0 } = testControl()
    if (clockOffsetMs !== known) setClockOffset(clockOffsetMs)
    known = clockOffsetMs
  }
  follow()
  setInterval(follow, 100)
}
