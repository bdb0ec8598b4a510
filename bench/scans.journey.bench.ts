import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, preview } from 'vite'
import { onTestFinished, test } from 'vitest'

const PRODUCTS = 20_000
const LINES = 200
const SCANS = 30
const BETWEEN_KEYS_MS = 2
/** Nobody turns the next item sooner to the scanner. */
const BETWEEN_SCANS_MS = 200

/** The till alone, built as it is delivered, behind an address. */
async function serveTill(): Promise<string> {
  const root = join(import.meta.dirname, '..')
  const outDir = await mkdtemp(join(tmpdir(), 'tavro-bench-'))
  const common = { root, base: '/app/', configFile: false as const, logLevel: 'error' as const }
  await build({
    ...common,
    plugins: [react(), tailwind()],
    build: { outDir, target: 'es2022', rollupOptions: { input: join(root, 'bench/till/index.html') } },
  })
  const server = await preview({ ...common, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
  onTestFinished(async () => {
    await server.close()
    await rm(outDir, { recursive: true, force: true })
  })
  return `${server.resolvedUrls?.local[0]}bench/till/index.html`
}

/** From now on the page notes for each Enter when the code before it stood on top of the bill, drawn. */
async function noteScans(page: Page) {
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(window, { times })
    addEventListener(
      'keydown',
      ({ key, timeStamp }) => {
        if (key !== 'Enter') return
        const before = document.querySelector('.till-row')?.textContent
        const look = () => {
          if (document.querySelector('.till-row')?.textContent === before) return requestAnimationFrame(look)
          // The task after a frame begins once the frame is drawn.
          const { port1, port2 } = new MessageChannel()
          port1.onmessage = () => times.push(performance.now() - timeStamp)
          port2.postMessage(null)
        }
        requestAnimationFrame(look)
      },
      true,
    )
  })
}

/** A scanner waits for nobody: it sends its next key whether the last one was handled or not. */
async function scanCode(session: CDPSession, code: string) {
  for (const key of [...code, 'Enter']) {
    const text = key === 'Enter' ? '\r' : key
    const sent = [
      session.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text }),
      session.send('Input.dispatchKeyEvent', { type: 'keyUp', key }),
    ]
    for (const event of sent) event.catch(() => {})
    await setTimeout(BETWEEN_KEYS_MS)
  }
}

/** The same keys into a field and a list without anything else: what the browser itself takes. */
const BARE = `<input autofocus><ol><li class="till-row">0</li></ol><script>
  const [field, list] = [document.querySelector('input'), document.querySelector('ol')]
  field.onkeydown = ({ key }) => {
    if (key !== 'Enter') return
    const line = document.createElement('li')
    line.className = 'till-row'
    line.textContent = field.value
    list.prepend(line)
    field.value = ''
  }
</script>`

async function openFullTill(page: Page, address: string, slowness: number) {
  const device = slowness > 1 ? '&weak' : ''
  await page.goto(`${address}?products=${PRODUCTS}&lines=${LINES}${device}`)
  await page.getByRole('table').waitFor({ timeout: 60_000 })
  await page.keyboard.type('tea', { delay: 60 })
  // The products are in memory as soon as they are found.
  await page.getByText('Add New Item').waitFor({ timeout: 60_000 })
  await page.waitForFunction(() => document.querySelectorAll('.till-card').length > 50)
  await page.keyboard.press('Escape')
  await setTimeout(1000)
}

/** Gives the times until each code was drawn, in ms, the longest last. */
async function scan(page: Page, slowness: number): Promise<number[]> {
  await noteScans(page)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  for (let scan = 1; scan <= SCANS; scan++) {
    // Three products of four may be sold beyond their stock, this one too.
    await scanCode(session, `479${String(1_000 + scan * 4).padStart(10, '0')}`)
    await setTimeout(BETWEEN_SCANS_MS)
  }
  await page.waitForFunction(count => Reflect.get(window, 'times').length === count, SCANS)
  const times = await page.evaluate((): number[] => Reflect.get(window, 'times'))
  return times.sort((a, b) => a - b)
}

/** Gives the time from the end of the press to the drawn change, in ms. The processor is as slow as for the scans. */
async function pay(page: Page): Promise<number> {
  await page.evaluate(() => {
    const look = (pressedAt: number) => {
      if (!document.querySelector('.till-paid')) return requestAnimationFrame(() => look(pressedAt))
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => Object.assign(window, { paidAfter: performance.now() - pressedAt })
      port2.postMessage(null)
    }
    addEventListener('keyup', ({ timeStamp }) => look(timeStamp), { capture: true, once: true })
  })
  await page.keyboard.press('.', { delay: 100 })
  await page.waitForFunction(() => 'paidAfter' in window)
  return page.evaluate((): number => Reflect.get(window, 'paidAfter'))
}

test('scans at the speed of a scanner', async () => {
  const address = await serveTill()
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  onTestFinished(() => browser.close())
  const inWords = (times: number[]) =>
    `${times[SCANS / 2]?.toFixed(0)} ms, at most ${times.at(-1)?.toFixed(0)} ms`

  for (const slowness of [1, 4]) {
    const viewport = { width: 1366, height: 768 }
    const [till, bare] = [await browser.newPage({ viewport }), await browser.newPage({ viewport })]
    await openFullTill(till, address, slowness)
    const ours = await scan(till, slowness)
    const items = await till.getByText(/^Items \d+$/).textContent()
    const paid = await pay(till)
    await bare.setContent(BARE)
    const theirs = await scan(bare, slowness)
    console.log(
      `${SCANS} scans into a bill of ${LINES} lines, ${PRODUCTS} products, processor slowed ${slowness} ×: ` +
        `${Number(items?.match(/\d+/)) - LINES} arrived, drawn after ${inWords(ours)} ` +
        `(a bare field and list: ${inWords(theirs)}); the change stood there ${paid.toFixed(0)} ms after the payment`,
    )
    await Promise.all([till.close(), bare.close()])
  }
})

test('the first scan of a bill, which takes the panel of the empty cart away', async () => {
  const address = await serveTill()
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 1366, height: 768 } })
  await page.goto(`${address}?products=2000`)
  await noteScans(page)
  const session = await page.context().newCDPSession(page)
  for (let bill = 0; bill < SCANS; bill++) {
    await page.getByRole('region', { name: 'POS dashboard' }).waitFor({ timeout: 60_000 })
    for (const product of [1_004 + bill * 8, 1_008 + bill * 8]) {
      await setTimeout(2 * BETWEEN_SCANS_MS)
      await scanCode(session, `479${String(product).padStart(10, '0')}`)
    }
    await page.waitForFunction(count => Reflect.get(window, 'times').length === count, 2 * (bill + 1))
    await page.getByRole('button', { name: /^Cash/ }).click()
    await page.locator('.till-paid').waitFor()
  }
  const times = await page.evaluate((): number[] => Reflect.get(window, 'times'))
  const [first, second] = [0, 1].map(place =>
    times
      .filter((_, index) => index % 2 === place)
      .sort((a, b) => a - b)
      [SCANS / 2]?.toFixed(0),
  )
  console.log(`${SCANS} bills: the first scan is drawn after ${first} ms, the second after ${second} ms`)
})
