import tailwind from '@tailwindcss/vite'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { scanLabels } from './outside/printer/labelPrinter.ts'
import { threadCode } from './scripts/threadCode.js'

const executablePath = process.env.CHROMIUM

const PATIENCE = {
  silent: 'passed-only', // what a passing test logs on purpose would hide what a failing one says
  testTimeout: 60_000, // several runs may share a machine
  expect: { poll: { timeout: 15_000 } },
} as const

/** Files share what they have loaded. Most of their time would go into loading it anew. */
const TOGETHER = { isolate: false, unstubGlobals: true, unstubEnvs: true }

const chromium = () => ({
  enabled: true,
  headless: true,
  screenshotFailures: false,
  provider: playwright({ launchOptions: executablePath ? { executablePath } : {}, actionTimeout: 15_000 }),
  instances: [{ browser: 'chromium' as const }],
})

const ON_BOTH_ENGINES = ['app/storage/**/*.browser.test.{ts,tsx}', 'app/data/reports/reports.browser.test.ts']

export default defineConfig({
  // Files are served from /app/ in the product too; the slot under test is `app`.
  base: '/app/',
  test: {
    ...PATIENCE,
    projects: [
      {
        extends: true,
        test: {
          ...TOGETHER,
          name: 'rules',
          include: ['{app,common,outside}/**/*.test.{ts,tsx}', 'scripts/*.test.js'],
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
            ...chromium(),
            // The label printer stands outside the browser: its renderer is too large to be served to every run.
            commands: { scanLabels: (_, zpl: string) => scanLabels(zpl) },
          },
        },
      },
      {
        // The same storage on its second engine.
        define: { 'import.meta.env.BUILD_PLATFORM': '"desktop"' },
        cacheDir: 'node_modules/.vite-sql',
        optimizeDeps: { entries: ['outside/shells/sqlEngine.setup.ts', ...ON_BOTH_ENGINES], force: true },
        test: {
          ...PATIENCE,
          name: 'sql',
          include: ON_BOTH_ENGINES,
          exclude: ['app/storage/sharedStorage.browser.test.ts'],
          setupFiles: ['app/testing.setup.ts', 'outside/shells/sqlEngine.setup.ts'],
          retry: process.env.CI ? 1 : 0,
          browser: chromium(),
        },
      },
      {
        extends: true,
        plugins: [threadCode()],
        test: {
          ...TOGETHER,
          name: 'server',
          include: ['server/**/*.test.ts'],
          globalSetup: 'server/testing.setup.ts',
        },
      },
    ],
  },
})
