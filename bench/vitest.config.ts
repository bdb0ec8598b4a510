import { join } from 'node:path'
import tailwind from '@tailwindcss/vite'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { threadCode } from '../scripts/threadCode.js'

const executablePath = process.env.CHROMIUM

export default defineConfig({
  root: join(import.meta.dirname, '..'),
  base: '/app/',
  test: {
    testTimeout: 300_000,
    hookTimeout: 300_000, // filling a large shop
    fileParallelism: false,
    onConsoleLog(log) {
      process.stdout.write(`${log.trimEnd()}\n`)
      return false
    },
    projects: [
      {
        extends: true,
        plugins: [tailwind()],
        test: {
          name: 'device',
          sequence: { groupOrder: 2 },
          include: ['bench/*.bench.ts'],
          exclude: ['bench/*.{server,journey}.bench.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            // Other profiles keep their databases in memory, where durable writes cost nothing.
            provider: playwright({
              persistentContext: process.env.BENCH_PROFILE ?? true,
              launchOptions: executablePath ? { executablePath } : {},
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        plugins: [threadCode()],
        // Each kind in its turn: side by side they would slow each other.
        test: { name: 'server', include: ['bench/*.{server,journey}.bench.ts'], sequence: { groupOrder: 1 } },
      },
    ],
  },
})
