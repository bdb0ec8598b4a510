import { openShop } from './support/shop'
import { expect, test } from './support/test'

for (const kind of ['till', 'phone'] as const) {
  test(`a new shop opens on a ${kind} and is there again, with and without a network`, async ({
    newDevice,
  }) => {
    const device = await newDevice(kind)
    const shop = await openShop(device)
    await device.page.reload()
    await expect(device.page.getByText(shop.business)).toBeVisible()

    await device.goOffline()
    await device.restart()
    await expect(device.page.getByText(shop.business)).toBeVisible()
    await expect(device.page.getByText(shop.branch)).toBeVisible()
  })
}
