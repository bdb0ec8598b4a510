import { defineConfig } from '@playwright/test'

export default defineConfig({
  testDir: '.',
  globalSetup: './support/sharedServer.ts',
  fullyParallel: true,
  workers: '50%',
  // Real browsers, servers and kills on a shared machine: a fault of the product fails twice.
  retries: process.env.CI ? 1 : 0,
  // Beside the random journey, which runs a dozen windows, every other one takes twice its own time.
  timeout: 120_000,
  expect: { timeout: 10_000 },
  reporter: 'list',
})
