import { defineConfig } from '@playwright/test'

export default defineConfig({
  testDir: '.',
  globalSetup: './support/sharedServer.ts',
  fullyParallel: true,
  workers: '50%',
  // Real browsers, servers and kills on a shared machine: a fault of the product fails twice.
  retries: process.env.CI ? 1 : 0,
  timeout: 180_000,
  expect: { timeout: 20_000 },
  // Otherwise a button that never comes holds its journey for the whole time.
  use: { actionTimeout: 30_000 },
  reporter: 'list',
})
