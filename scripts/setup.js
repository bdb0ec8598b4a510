// What every command needs first. Plain Node, since nothing is installed yet.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = join(dirname(fileURLToPath(import.meta.url)), '..')

/** Ends the command with one sentence that says what is missing. */
export function giveUp(sentence) {
  console.error(sentence)
  process.exit(1)
}

/** Older ones read chosen numbers in a text for minutes (CVE-2026-21717). */
const SURE_RELEASES = { 20: [20, 2], 22: [22, 2], 24: [14, 1], 25: [8, 2] }

function checkNode() {
  const [major, minor, patch] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    giveUp(
      `Tavro needs Node.js 20.19 or newer, and this is ${process.versions.node}: get one from https://nodejs.org`,
    )
  const [sureMinor, surePatch] = SURE_RELEASES[major] ?? [0, 0]
  if (minor < sureMinor || (minor === sureMinor && patch < surePatch))
    console.warn(
      `With Node.js ${process.versions.node} strangers can stop this server: get a newer one from https://nodejs.org`,
    )
}

/** Runs a program to its end and gives its exit code. It ends with this process. */
export function run(command, args, options = {}) {
  return new Promise(resolve => {
    const child = spawn(command, args, { cwd: root, stdio: 'inherit', ...options })
    const forward = signal => {
      child.kill(signal)
      process.exit(1)
    }
    process.once('SIGTERM', forward)
    const finish = code => {
      process.off('SIGTERM', forward)
      resolve(code)
    }
    child.once('error', () => finish(127))
    child.once('exit', code => finish(code === null ? 1 : code))
  })
}

/** Runs a program of an installed package. */
export function runPackage(file, args, options) {
  return run(process.execPath, [join(root, 'node_modules', file), ...args], options)
}

/** Several commands may start at once in one clone; only one of them installs or builds at a time. */
async function alone(work) {
  const { dev, ino } = statSync(root)
  const lock = createServer()
  while (process.platform === 'linux') {
    const isMine = await new Promise(resolve => {
      lock.once('error', () => resolve(false))
      // A name without a file, which is free again when its process ends.
      lock.listen(`\0tavro-setup-${dev}-${ino}`, () => resolve(true))
    })
    if (isMine) break
    await new Promise(resolve => setTimeout(resolve, 200))
  }
  try {
    return await work()
  } finally {
    lock.close()
  }
}

export async function installPackages() {
  checkNode()
  await alone(async () => {
    const wanted = statSync(join(root, 'package-lock.json')).mtimeMs
    const installed = join(root, 'node_modules/.package-lock.json')
    if (existsSync(installed) && statSync(installed).mtimeMs >= wanted) return
    console.log('Installing packages …')
    // NODE_ENV=production would leave out the tools that build the application.
    const args = ['ci', '--include=dev', '--loglevel=error']
    const code = await run('npm', args, {
      stdio: ['ignore', 'ignore', 'inherit'],
      shell: process.platform === 'win32',
    })
    if (code !== 0)
      giveUp('The packages could not be installed: the reason stands above. Is this machine online?')
  })
}

/** Builds application and server when a source, or a setting that becomes part of the build, has changed since. */
export async function build() {
  await alone(async () => {
    const sources = describeSources()
    const stamp = join(root, 'dist/sources')
    if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return
    console.log('Building …')
    const code = await run(process.execPath, [join(root, 'scripts/build.js')], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, NODE_ENV: 'production' },
    })
    if (code !== 0) giveUp('The application could not be built: the reason stands above.')
    mkdirSync(dirname(stamp), { recursive: true })
    writeFileSync(stamp, sources)
  })
}

export const isBuildSetting = name =>
  name.startsWith('VITE_') || ['FORCE_UPDATE', 'CLEAR_OFFLINE_ON_UPDATE', 'BUILD_PLATFORM'].includes(name)

export function describeSources() {
  const hash = createHash('sha256')
  const settings = Object.entries(process.env).filter(([name]) => isBuildSetting(name))
  hash.update(JSON.stringify(settings.sort()))
  const add = path => {
    const { mtimeMs, size } = statSync(path)
    hash.update(`${path} ${mtimeMs} ${size}\n`)
  }
  for (const folder of ['app', 'common', 'server', 'public', 'scripts'])
    for (const entry of readdirSync(join(root, folder), { recursive: true }).sort())
      add(join(root, folder, entry.toString()))
  for (const file of ['index.html', 'package-lock.json', 'vite.config.ts']) add(join(root, file))
  return hash.digest('hex')
}
