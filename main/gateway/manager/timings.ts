/** Milliseconds. The durations of the supervision for which tests pass shorter ones. */
export const gatewayTimings = {
  startupTimeout: 120_000,
  readyPollInterval: 200,
  transientRetryDelay: 1000,
  windowsRetryDelay: 2000,
  connectRetryDelays: [500, 1000, 2000, 4000, 8000, 8000],

  readyFallbackDelays: [1500, 3000, 5000, 8000, 12_000, 30_000],
  readyFallbackTimeout: 5000,
  initialReadyGrace: 300_000,

  heartbeatInterval: 60_000,
  heartbeatTimeout: 30_000,
  heartbeatEvidenceTimeout: 8000,
  healthCheckInterval: 30_000,

  shutdownRequestTimeout: 5000,
  shutdownGrace: 3000,

  restartCooldown: 2500,
  restartDebounce: 2000,
  reloadPolicyAge: 15_000,
  reloadMinConnectionAge: 8000,
  reloadSettle: 1500,
  restartQuiet: 2000,
  restartWaitLimit: 600_000,

  runSweepInterval: 30_000,
  runStall: 180_000,
  runRecoveryGrace: 90_000,
  runTerminalGrace: 30_000,
}

/**
 * The object isn't declared const, so each duration has the type number and each list of delays
 * number[]. Tests can therefore pass values of their own under this type, such as a
 * heartbeatInterval of 1000 in place of 60,000.
 */
export type GatewayTimings = typeof gatewayTimings
