import { chromium } from '@playwright/test'

/**
 * The same for every device, whichever server it has, since a browser keeps things by address. It is that of the
 * server which all journeys share, so that what a journey itself asks for a page arrives there, too.
 */
export const deviceAddress = () => process.env.E2E_ADDRESS ?? ''

/** Leads what a browser sends to that address to a port of this machine. */
export const leadTo = (port: number) =>
  `--host-resolver-rules=MAP ${new URL(deviceAddress()).host} 127.0.0.1:${port}`

/**
 * Opens the application once, and leaves a browser profile with its offline copy and nothing else. Devices begin with
 * it: loading all files anew would cost most of them more than their journey.
 */
export async function visitOnce(profile: string): Promise<void> {
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: process.env.CHROMIUM,
    baseURL: deviceAddress(),
  })
  const [page = await context.newPage()] = context.pages()
  // On a busy machine a file may fail to arrive: the copy is completed by the next start.
  for (let start = 1; start <= 3; start++) {
    await page.goto('/app/')
    if (await page.evaluate(hasOfflineCopy, 40_000)) break
  }
  await page.goto('about:blank')
  const browser = await context.newCDPSession(page)
  await browser.send('Network.clearBrowserCache')
  await browser.send('Storage.clearDataForOrigin', {
    origin: deviceAddress(),
    storageTypes: 'cookies,file_systems,indexeddb,local_storage',
  })
  await context.close()
}

async function hasOfflineCopy(withinMs: number): Promise<boolean> {
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  const copied = navigator.serviceWorker.ready.then(async ({ active }) => {
    while (active?.state !== 'activated') await pause(50)
    return true
  })
  return Promise.race([copied, pause(withinMs).then(() => false)])
}
