import { setClockOffset } from "../../features/cron/clock.ts"
import { testControl } from "./test-control.ts"

/** Moves the clock of scheduled work by the `clockOffsetMs` of the control file, whenever that changes. */
export function followClockOffset() {
  let known = 0
  const follow = () => {
    const { clockOffsetMs = 0 } = testControl()
    if (clockOffsetMs !== known) setClockOffset(clockOffsetMs)
    known = clockOffsetMs
  }
  follow()
  setInterval(follow, 100)
}
