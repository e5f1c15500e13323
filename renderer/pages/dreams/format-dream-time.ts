import { formatTime } from "../../core/format-time.ts"

/** What is no time is shown as it stands. */
export const formatDreamTime = (time: number | string | undefined): string =>
  time === undefined || time === "" ? "—" : (formatTime(new Date(time)) ?? String(time))
