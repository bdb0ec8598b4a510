// Prints how much more our way costs than a bare one, measured in the same run. Nothing passes or fails here.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from './browser.js'
import { installPackages, runPackage } from './setup.js'

await installPackages()
const browser = await findBrowser()
if (browser) process.env.CHROMIUM = browser

const profile = mkdtempSync(join(tmpdir(), 'tavro-bench-'))
process.env.BENCH_PROFILE = profile
const args = ['run', '--config=bench/vitest.config.ts', ...process.argv.slice(2)]
process.exitCode = await runPackage('vitest/vitest.mjs', args)
rmSync(profile, { recursive: true, force: true })
