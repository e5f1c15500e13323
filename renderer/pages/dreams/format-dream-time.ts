import { formatTime } from "../../core/format-time.ts"

/** Formats a time. A text that is no valid time stays as it is. */
export const formatDreamTime = (time: number | string | undefined): string =>
  time === undefined || time === "" ? "—" : (formatTime(new Date(time)) ?? String(time))
