import { formatTime } from "../../core/format-time.ts"

/** Returns a text that is no valid time unchanged. */
export const formatDreamTime = (time: number | string | undefined): string =>
  time === undefined || time === "" ? "—" : (formatTime(new Date(time)) ?? String(time))
