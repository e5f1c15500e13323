/*
 * Drives the heartbeat by calling its tick with an invented clock, so that minutes pass at once
 * and no timer runs. A ping is judged at the tick after it, which is why four misses take five
 * ticks.
 */
import { expect, it } from "vitest"
import { Heartbeat } from "./heartbeat.ts"

const minute = 60_000

function heart() {
  const heartbeat = new Heartbeat()
  const seen = { pings: 0, timeouts: [] as number[] }
  const options = {
    intervalMs: minute,
    timeoutMs: 30_000,
    maxConsecutiveMisses: 4,
    sendPing: () => {
      seen.pings += 1
    },
    onTimeout: (misses: number) => seen.timeouts.push(misses),
  }
  let now = 1_000_000
  // Starts from a time above zero, since zero would turn off the detection of a stall.
  heartbeat.rearm(now)
  const pass = (ms = minute) => {
    now += ms
    heartbeat.tick(options, now)
  }
  return { heartbeat, seen, pass, rearm: () => heartbeat.rearm(now) }
}

it("the fourth consecutive miss reports a timeout, only once, and sends no ping", () => {
  const { seen, pass } = heart()
  // The first tick only pings; the other three count one miss each.
  for (let tick = 0; tick < 4; tick++) pass()
  expect(seen).toEqual({ pings: 4, timeouts: [] })
  pass()
  expect(seen).toEqual({ pings: 4, timeouts: [4] })
  for (let tick = 0; tick < 6; tick++) pass()
  expect(seen).toEqual({ pings: 10, timeouts: [4] })
})

it.for(["a pong", "rearming"])("%s resets the count of misses", how => {
  const { heartbeat, seen, pass, rearm } = heart()
  for (let tick = 0; tick < 4; tick++) pass()
  if (how === "rearming") rearm()
  else heartbeat.markAlive("pong")
  for (let tick = 0; tick < 4; tick++) pass()
  expect(seen.timeouts).toEqual([])
  pass()
  expect(seen.timeouts).toEqual([4])
})

it("a machine's sleep doesn't count as a miss", () => {
  const { seen, pass } = heart()
  for (let tick = 0; tick < 4; tick++) pass()
  // This tick would have been the fourth miss, but three hours exceed two intervals, so it only
  // pings.
  pass(3 * 60 * minute)
  expect(seen).toEqual({ pings: 5, timeouts: [] })
})
