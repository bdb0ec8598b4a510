import tailwind from '@tailwindcss/vite'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { scanLabels } from './outside/printer/labelPrinter.ts'
import { threadCode } from './scripts/threadCode.js'

const executablePath = process.env.CHROMIUM

export default defineConfig({
  // Files are served from /app/ in the product too; the slot under test is `app`.
  base: '/app/',
  test: {
    silent: 'passed-only', // what a passing test logs on purpose would hide what a failing one says
    testTimeout: 60_000, // several runs may share a machine
    expect: { poll: { timeout: 15_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'rules',
          include: ['{app,common,outside}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*'],
        },
      },
      {
        extends: true,
        plugins: [tailwind()],
        // Found while a test runs, a package would reload the page in the middle of it. An earlier run's list
        // would miss those that the code has begun to use since.
        optimizeDeps: { entries: ['app/**/*.browser.test.*', 'app/**/*.worker.ts'], force: true },
        test: {
          name: 'browser',
          include: ['{app,outside}/**/*.browser.test.{ts,tsx}'],
          setupFiles: 'app/testing.setup.ts',
          // As for the journeys: a real browser on a shared machine, where a fault of the product fails twice.
          retry: process.env.CI ? 1 : 0,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            // The label printer stands outside the browser: its renderer is too large to be served to every run.
            commands: { scanLabels: (_, zpl: string) => scanLabels(zpl) },
            provider: playwright({ launchOptions: executablePath ? { executablePath } : {} }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        plugins: [threadCode()],
        test: {
          name: 'server',
          include: ['server/**/*.test.ts'],
          globalSetup: 'server/testing.setup.ts',
        },
      },
    ],
  },
})
