/*
 * Finds a Chromium for the tests and installs one if need be. It tries CHROMIUM, then the PATH,
 * then the browser that Playwright keeps, and only then an installation. A path in the result has
 * to be handed on to the tests; undefined leaves the choice to Playwright.
 */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { giveUp, run, runPackage } from './setup.js'

// The headless shell needs half the time of the whole browser.
const NAMES = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome']

/** The Chromium for tests: its path, or undefined for the one that Playwright keeps. Installs one where there is none. */
export async function findBrowser() {
  const given = process.env.CHROMIUM
  if (given && !existsSync(given)) giveUp(`CHROMIUM names a file that does not exist: ${given}`)
  const found = given || onPath()
  // When only Playwright has a browser, `found` is undefined, and that is the right answer here.
  if (found || (await hasPlaywrightBrowser())) return found

  console.log('Installing a browser for the tests …')
  // A failed installation from Debian is no end: Playwright's own download follows.
  if (process.getuid?.() === 0 && (await installFromDebian())) return onPath()

  const args = ['install', '--only-shell', 'chromium']
  if (process.getuid?.() === 0) args.push('--with-deps')
  if ((await runPackage('@playwright/test/cli.js', args, { stdio: ['ignore', 'ignore', 'inherit'] })) !== 0)
    giveUp('No browser for the tests could be installed: install Chromium, or name one in CHROMIUM.')
}

function onPath() {
  for (const name of NAMES)
    for (const folder of (process.env.PATH ?? '').split(delimiter))
      if (existsSync(join(folder, name))) return join(folder, name)
}

async function hasPlaywrightBrowser() {
  const { chromium } = await import('@playwright/test')
  // Cuts the path after the revision: /x/chromium-1200/linux/chrome gives /x/chromium-1200, and
  // the shell is then looked for in /x/chromium_headless_shell-1200.
  const wholeBrowser = chromium.executablePath().match(/^.*chromium-\d+/)?.[0] ?? ''
  return existsSync(wholeBrowser.replace('chromium-', 'chromium_headless_shell-'))
}

async function installFromDebian() {
  const quiet = { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  await run('apt-get', ['update'], quiet)
  return (
    (await run('apt-get', ['install', '-y', '--no-install-recommends', 'chromium-headless-shell'], quiet)) ===
    0
  )
}
