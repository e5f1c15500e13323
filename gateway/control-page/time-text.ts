const format = new Intl.DateTimeFormat("en", {
  weekday: "short",
  month: "short",
  day: "numeric",
  hour: "2-digit",
  minute: "2-digit",
  hourCycle: "h23",
})

/** Formats a time in this computer's time zone, which is also the browser's. */
export const timeText = (time: number) => format.format(time)
