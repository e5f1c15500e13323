const minuteMs = 60_000

/** Schedules for users who don't know cron expressions. Their texts are `presets.<key>`. */
export const cronSchedulePresets = [
  { key: "everyMinute", expression: "* * * * *", next: everyMinutes(1) },
  { key: "every5Min", expression: "*/5 * * * *", next: everyMinutes(5) },
  { key: "every15Min", expression: "*/15 * * * *", next: everyMinutes(15) },
  { key: "everyHour", expression: "0 * * * *", next: everyMinutes(60) },
  { key: "daily9am", expression: "0 9 * * *", next: atHour(9) },
  { key: "daily6pm", expression: "0 18 * * *", next: atHour(18) },
  { key: "weeklyMon", expression: "0 9 * * 1", next: atHour(9, day => day.getDay() === 1) },
  { key: "monthly1st", expression: "0 9 1 * *", next: atHour(9, day => day.getDate() === 1) },
] as const

export const findPreset = (expression: string) =>
  cronSchedulePresets.find(preset => preset.expression === expression)

/**
 * Returns a function that calculates the next run. It counts real minutes, since an hour comes twice when daylight
 * saving time ends.
 */
function everyMinutes(count: number) {
  return (now: Date) => {
    const minute = Math.floor(now.getTime() / minuteMs) * minuteMs
    return new Date(minute + (count - (now.getMinutes() % count)) * minuteMs)
  }
}

function atHour(hour: number, isDay: (day: Date) => boolean = () => true) {
  return (now: Date) => {
    for (let days = 0; ; days++) {
      const time = new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour)
      if (time > now && isDay(time)) return time
    }
  }
}
