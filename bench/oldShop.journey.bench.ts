/*
 * Follows a slow till through its first hours in a shop with a long past: signing in, selling
 * while the history still loads, a reload in between, and then the heavy reads once all is there.
 * The steps build on each other in one browser, so their order matters.
 */
import { test } from 'vitest'
import { useOldShop } from './journeys/oldShop'
import { startDevice } from './journeys/ownServer'
import { SlowTill } from './journeys/slowTill'

const SALES = 5
const AN_HOUR = 3_600_000

test(
  'a new till in a shop of three years',
  async () => {
    const shop = await useOldShop()
    const device = await startDevice()
    const till = await SlowTill.of(device)
    // The page is opened only now, because the script that notes blocks and events runs just in
    // pages loaded after it was added.
    await device.page.goto('/app/')
    await till.measure('A new device, from the sign-in until it can sell', () => till.signIn(shop))
    await till.openTill()
    await till.openRegister()
    for (let sale = 1; sale <= SALES; sale++) {
      await till.measure(`Sale ${sale} while the history loads: scan`, () => till.scan())
      await till.pay(`Sale ${sale} while the history loads`)
      await till.nextCustomer()
    }
    await till.measure('A reload while the history loads', () => till.reload())
    await till.measure('The 20 s after it', () => device.page.waitForTimeout(20_000))
    // The reload cleared the flags on the window, so this waits for the completion event of the
    // page loaded since.
    await till.measure('The rest of the history', () => till.awaitHistory())
    const { usage = 0 } = await device.page.evaluate(() => navigator.storage.estimate())
    console.log(`Disk in use: ${Math.round(usage / 1e6)} MB`)

    await till.reload()
    await till.openTill()
    await till.measure('The first scan after a start', () => till.scan())
    await till.pay('A sale after it')

    // The next two measures both start from the home page.
    await device.page.goto('/app/')
    await till.measure('The costs of all suppliers', () => till.readSupplierCosts())
    await device.page.goto('/app/')
    await till.measure('A backup file', () => till.backUp())
  },
  AN_HOUR,
)
