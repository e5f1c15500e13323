const format = new Intl.DateTimeFormat("en", {
  weekday: "short",
  month: "short",
  day: "numeric",
  hour: "2-digit",
  minute: "2-digit",
  hourCycle: "h23",
})

/** In the time of this machine, which is also that of the browser. */
export const timeText = (time: number) => format.format(time)
