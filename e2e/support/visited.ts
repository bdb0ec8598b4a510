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
  await page.goto('/app/')
  await page.evaluate(async () => {
    const { active } = await navigator.serviceWorker.ready
    while (active?.state !== 'activated') await new Promise(resolve => setTimeout(resolve, 50))
  })
  await page.goto('about:blank')
  const browser = await context.newCDPSession(page)
  await browser.send('Network.clearBrowserCache')
  await browser.send('Storage.clearDataForOrigin', {
    origin: deviceAddress(),
    storageTypes: 'cookies,file_systems,indexeddb,local_storage',
  })
  await context.close()
}
