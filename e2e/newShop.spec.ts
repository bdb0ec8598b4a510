import { openShop } from './support/shop'
import { expect, test } from './support/test'

for (const kind of ['till', 'phone'] as const) {
  test(`a new shop opens on a ${kind} and is there again, with and without a network`, async ({
    newDevice,
  }) => {
    const device = await newDevice(kind, { isNew: true })
    const shop = await openShop(device)
    // A phone's header has room for the branch alone.
    const home = () => device.page.getByText(kind === 'till' ? shop.business : shop.branch)
    await device.page.reload()
    await expect(home()).toBeVisible()

    await device.goOffline()
    await device.restart()
    await expect(home()).toBeVisible()
  })
}
