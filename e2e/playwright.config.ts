import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'

export default defineConfig({
  testDir: '.',
  globalSetup: './support/sharedServer.ts',
  fullyParallel: true,
  // Each keeps little more than one core busy, with its browsers and its part of the server. A percentage would count
  // the cores that a container may not use, too.
  workers: Math.max(1, Math.floor(availableParallelism() * 0.75)),
  // Real browsers, servers and kills on a shared machine: a fault of the product fails twice.
  retries: process.env.CI ? 1 : 0,
  timeout: 180_000,
  expect: { timeout: 20_000 },
  // Otherwise a button that never comes holds its journey for the whole time.
  use: { actionTimeout: 30_000 },
  reporter: 'list',
})
