/** Test files run in parallel, and each gateway ends whatever else listens on its port. */
process.env.TESSRO_E2E_GATEWAY_PORT = String(18800 + Number(process.env.VITEST_POOL_ID))
