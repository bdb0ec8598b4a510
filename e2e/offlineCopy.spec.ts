/*
 * Checks that the service worker keeps a usable copy of the application, gives it up on request,
 * and replaces it only by a complete one. The first two tests use the application itself. The
 * third builds two tiny releases with the same agent plugin and registration code, and serves them
 * from a local server whose state the test changes between reloads. What a window shows after each
 * change tells which release it runs.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { build } from 'vite'
import { offlineAgent } from '../scripts/offlineAgent'
import { expect, test } from './support/test'

test('the application opens without a network after one visit', async ({ newDevice }) => {
  const till = await newDevice('till', { isNew: true })
  await till.page.goto('/app/')
  await till.page.evaluate(async () => {
    await navigator.serviceWorker.register('/app/agent.js')
    // Waits for an active agent; going offline before that could leave the restart without a copy
    // to open.
    await navigator.serviceWorker.ready
  })
  await till.goOffline()
  await till.restart()
  await expect(till.page).toHaveTitle(/Tavro/)
  const [font, policy] = await till.page.evaluate(async () => [
    getComputedStyle(document.body).fontFamily,
    (await fetch('/app/')).headers.get('content-security-policy'),
  ])
  // Title, font and policy together show that the offline page came with its styles and its
  // response headers, not just its markup.
  expect(font).toContain('Inter')
  expect(policy).toContain("script-src 'self'")
})

test('clearing the cache removes the copy and leaves the local data', async ({ newDevice }) => {
  const { page } = await newDevice('till', { isNew: true })
  await page.goto('/app/')
  await page.evaluate(async () => {
    // Opening a database that does not exist creates it, which is all the local data this test
    // needs.
    indexedDB.open('bills')
    await navigator.serviceWorker.register('/app/agent.js')
    await navigator.serviceWorker.ready
  })
  await page.goto('/app/clear-cache.html')
  await page.waitForURL(/\/app\/\?nocache=\d+$/)
  const databases = await page.evaluate(() => indexedDB.databases())
  expect(databases.map(({ name }) => name)).toContain('bills')
  expect(await page.evaluate(() => navigator.serviceWorker.controller)).toBeNull()
})

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.json': 'application/json',
}

/** A server that can be switched from one release to another, break off, and miss a file. */
async function releases() {
  const root = await mkdtemp(join(tmpdir(), 'tavro-releases-'))
  // The request handler reads this object anew for each request, so a change made by the test
  // holds from the next request on.
  const state = { release: '', isDown: false, missing: '' }
  const server = createServer(async (request, response) => {
    // Cutting the socket makes a fetch fail as it does without a network; an error status would
    // still count as an answer.
    if (state.isDown) return request.socket.destroy()
    // "/app/assets/a.js" becomes "assets/a.js", and "/app/" itself leaves nothing and falls back
    // to the index page.
    const path = new URL(request.url ?? '', 'http://x').pathname.replace('/app/', '') || 'index.html'
    const file = await readFile(join(root, 'out', state.release, path)).catch(() => null)
    // Compares by part of the path, because the build adds a hash to the names of its chunks:
    // "screen" is enough to hold back the one made from screen.ts.
    const isMissing = !file || (state.missing !== '' && path.includes(state.missing))
    // With no-cache the browser asks again before it reuses a stored answer, so a switch of
    // release is not hidden by its HTTP cache.
    response.writeHead(isMissing ? 404 : 200, {
      'content-type': TYPES[extname(path)] ?? 'text/plain',
      'cache-control': 'no-cache',
    })
    response.end(isMissing ? '' : file)
  })
  // Port 0 lets the system pick a free port, which is known only once the server listens; the
  // address below is therefore built after this.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))

  // Object.assign returns the state object itself, not a copy, so setting release or isDown on the
  // result is what the handler sees.
  return Object.assign(state, {
    address: `http://localhost:${(server.address() as AddressInfo).port}/app/`,
    /** A page that registers the agent as the application does and has a screen that loads on demand. */
    async make(version: string) {
      const source = join(root, version)
      await mkdir(source)
      // Goes into the generated main.ts as an import path, so the small page registers through the
      // application's own code.
      const register = join(import.meta.dirname, '../app/agent/registerServiceWorker')
      const files = {
        // The press leaves the focus in the field: a window in which nobody types may follow the update at any moment.
        'index.html': `<meta name="build-version" content="${version}"><h1></h1><h2></h2><input>
          <button onmousedown="return false">Open</button><script type="module" src="./main.ts"></script>`,
        'main.ts': `import { registerServiceWorker } from '${register}'
          registerServiceWorker()
          document.querySelector('h1').textContent = 'page ${version}'
          document.querySelector('button').onclick = async () => {
            document.querySelector('h2').textContent = (await import('./screen')).name
          }`,
        'screen.ts': `export const name = 'screen ${version}'`,
      }
      for (const [name, content] of Object.entries(files)) await writeFile(join(source, name), content)
      // The output folder is named after the version, and the handler looks under out/ plus the
      // current release, so both builds can lie side by side.
      await build({
        configFile: false,
        root: source,
        base: '/app/',
        publicDir: false,
        logLevel: 'error',
        plugins: [offlineAgent(version)],
        build: { outDir: join(root, 'out', version) },
      })
    },
    async end() {
      // Kept-alive connections, such as those of a window that keeps asking, would otherwise hold
      // the server open after close.
      server.closeAllConnections()
      server.close()
      await rm(root, { recursive: true })
    },
  })
}

async function expectWhole(page: Page, version: string) {
  await expect(page.locator('h1')).toHaveText(`page ${version}`)
  // The screen is imported on this press and not with the page, so a mix of two releases would
  // show as a heading of one and a screen of the other.
  await page.getByText('Open').click()
  await expect(page.locator('h2')).toHaveText(`screen ${version}`)
}

test('a device runs one version whole, until the next one is complete', async () => {
  const server = await releases()
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  try {
    await server.make('1.0.1')
    await server.make('1.0.2')
    server.release = '1.0.1'
    const context = await browser.newContext()
    const page = await context.newPage()
    await page.goto(server.address)
    await page.evaluate(() => navigator.serviceWorker.ready)
    server.isDown = true
    await page.reload()
    await expectWhole(page, '1.0.1')

    // A sale is being typed in another window while the update comes, and that window never stops asking the server.
    const busyWindow = await context.newPage()
    await busyWindow.goto(server.address)
    await busyWindow.locator('input').fill('half a name')
    await busyWindow.evaluate(() => setInterval(() => fetch('/api/v1/sync').catch(() => {}), 50))

    // The new release arrives without one of its files.
    Object.assign(server, { isDown: false, release: '1.0.2', missing: 'screen' })
    // The listener is set before update() is called, so the new agent cannot be missed. Its first
    // change of state decides: "installed" if it got all its files, "redundant" if the
    // installation failed, as it must with the screen held back.
    const outcome = await page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready
      const found = new Promise<ServiceWorker>(resolve => {
        registration.onupdatefound = () => registration.installing && resolve(registration.installing)
      })
      registration.update()
      const next = await found
      return new Promise(resolve => {
        next.onstatechange = () => resolve(next.state)
      })
    })
    expect(outcome).toBe('redundant')
    server.isDown = true
    await page.reload()
    await expectWhole(page, '1.0.1')

    // Now the release is complete. The test reloads once, and the page has to arrive at 1.0.2
    // within the wait without further help.
    Object.assign(server, { isDown: false, missing: '' })
    await page.reload()
    await expect(page.locator('h1')).toHaveText('page 1.0.2')
    const agents = () =>
      page.evaluate(async () => {
        const { waiting, active } = await navigator.serviceWorker.ready
        // Its address says only who registered it.
        const { port1, port2 } = new MessageChannel()
        // The agent answers through the port handed over with the message, so the version comes
        // from the active agent itself and not from the page.
        active?.postMessage({ type: 'GET_PRECACHE_PROGRESS' }, [port2])
        const { data } = await new Promise<MessageEvent>(resolve => {
          port1.onmessage = resolve
        })
        return [data.version, active?.state, waiting]
      })
    await expect.poll(agents).toEqual(['1.0.2', 'activated', null])
    server.isDown = true
    await page.reload()
    await expectWhole(page, '1.0.2')

    // This window has not opened its screen until now. The server is down and the active agent is
    // already 1.0.2, yet the 1.0.1 screen has to load, so the older copy must outlast the update
    // while a window still uses it.
    await expect(busyWindow.locator('input')).toHaveValue('half a name')
    await expectWhole(busyWindow, '1.0.1')
  } finally {
    await browser.close()
    await server.end()
  }
})
