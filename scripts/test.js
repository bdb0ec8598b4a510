// Everything that must hold before a change goes to a shop. The last line counts the tests of all runners.
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from './browser.js'
import { build, installPackages, isBuildSetting, runPackage } from './setup.js'

await installPackages()
const browser = await findBrowser()
if (browser) process.env.CHROMIUM = browser

const results = mkdtempSync(join(tmpdir(), 'tavro-results-'))
const totals = { passed: 0, failed: 0 }

/** A runner that fails without a failed test of its own (types, lint, a crash) counts as one. */
function count(exitCode, passed = 0, failed = 0) {
  totals.passed += passed
  totals.failed += failed || (exitCode === 0 ? 0 : 1)
}

function readResults(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
}

const checks = [
  runPackage('typescript/bin/tsc', ['-b']),
  runPackage('@biomejs/biome/bin/biome', ['check', '--error-on-warnings']),
]
for (const exitCode of await Promise.all(checks)) count(exitCode)

const unitFile = join(results, 'unit.json')
const unitCode = await runPackage(
  'vitest/vitest.mjs',
  ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${unitFile}`],
  // A machine that serves a shop may say production, which would leave React without its test tools.
  { env: { ...process.env, NODE_ENV: 'test' } },
)
const unit = readResults(unitFile)
count(unitCode, unit.numPassedTests, unit.numFailedTests)
const failures = (unit.testResults ?? []).flatMap(({ name, message, assertionResults }) => [
  ...(message ? [`${name}: ${message}`] : []),
  ...assertionResults
    .filter(({ status }) => status === 'failed')
    .map(({ fullName, failureMessages }) => `${name}: ${fullName}\n${failureMessages.join('\n')}`),
])

// The journeys' servers start without them, and would build once more.
for (const name of Object.keys(process.env).filter(isBuildSetting)) delete process.env[name]
await build()
let hasPictures = false
// The random journeys run a dozen windows and kill what they can: they get the machine to themselves.
for (const [name, choice] of [
  ['journeys', '--grep-invert=manyDevices'],
  ['random', '--grep=manyDevices'],
]) {
  const file = join(results, `${name}.json`)
  const exitCode = await runPackage(
    '@playwright/test/cli.js',
    ['test', '--config=e2e', choice, '--reporter=list,json', `--output=${join(results, name)}`],
    { env: { ...process.env, NODE_ENV: 'production', PLAYWRIGHT_JSON_OUTPUT_FILE: file } },
  )
  const { stats } = readResults(file)
  count(exitCode, stats && stats.expected + stats.flaky, stats?.unexpected)
  hasPictures ||= exitCode !== 0
}

// The journeys' own stand just above; these were printed thousands of lines before.
if (failures.length > 0) console.log(`\n${failures.join('\n\n')}`)
if (hasPictures) console.log(`\nPictures of the failed journeys: ${results}`)
else rmSync(results, { recursive: true })
console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
process.exitCode = totals.failed ? 1 : 0
