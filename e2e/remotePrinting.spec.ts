/*
 * Prints a phone's receipt on the printer of a till that is connected to another server, and
 * counts the paper. The till's page drops its first acknowledgement of the job, so a repeated job
 * could cost a second slip. Afterwards the till goes offline, and the phone has to say that the
 * printer is out of reach.
 */
import type { Page } from '@playwright/test'
import { Device } from './support/device'
import { startOwnServers } from './support/ownServers'
import { choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { openTill, registerOf, stockProduct } from './support/till'

/** The first word that a receipt is out never leaves this window. */
function loseFirstAcknowledgement(): void {
  // This runs inside the page, so it can use nothing from this module, and isLost starts afresh
  // with each document loaded.
  const { send } = WebSocket.prototype
  let isLost = false
  WebSocket.prototype.send = function (data) {
    if (isLost || !String(data).includes('"print_ack","entity_id":"v3pcmd_print_receipt'))
      return send.call(this, data)
    isLost = true
    document.documentElement.dataset.lostAcknowledgement = 'yes'
  }
}

async function sellSoap(page: Page): Promise<void> {
  const bar = page.getByPlaceholder(/Search products/)
  await bar.fill('Soap')
  await page.getByText(/Stock: \d+/).click()
  // The search bar also takes the number: 500 goes in before Cash is pressed.
  await bar.fill('500')
  await page.getByRole('button', { name: /^Cash/ }).click()
  await expect(page.getByText('Payment Complete')).toBeVisible()
}

test("a phone's receipt comes out once at a till on another server; when the till is away the phone says so", async () => {
  test.setTimeout(240_000)
  const servers = await startOwnServers('shared')
  const till = await Device.start('till', { port: servers.ports[0] })
  const phone = await Device.start('phone', { port: servers.ports[1] })
  try {
    await plugInPrinter(till.page)
    // An init script applies to documents loaded from here on, so it has to be in place before the
    // shop is opened.
    await till.page.addInitScript(loseFirstAcknowledgement)
    const shop = await openShop(till)
    await choosePrinter(till.page)

    const { page } = phone
    await signIn(phone, shop)
    await page.getByRole('button', { name: 'Open Printer Settings' }).click()
    await page.getByRole('combobox', { name: 'Receipt printer' }).click()
    await page.getByRole('option', { name: /^Counter — .*other device/ }).click({ timeout: 30_000 })
    await expect(page.getByText('Counter (remote)')).toBeVisible()
    await stockProduct(page, 'Soap', 50)
    await registerOf(page).open(1000)
    await openTill(page)

    await sellSoap(page)
    await expect(page.getByText('Receipt sent to the printer.')).toBeVisible({ timeout: 30_000 })
    // Without this mark no acknowledgement was lost, and a single slip would prove little.
    await expect(till.page.locator('html')).toHaveAttribute('data-lost-acknowledgement', 'yes')
    await expect
      .poll(() => paperOf(till.page))
      .toMatchObject({ slips: [{ isCut: true }], drawerPulses: 1, unknown: [] })

    await till.goOffline()
    await page.getByRole('button', { name: 'Print', exact: true }).click()
    await expect(page.getByText('Remote printer offline/unavailable')).toBeVisible({ timeout: 20_000 })
    // Still the one slip from before: neither a late repeat nor the print just refused has reached
    // the paper.
    expect((await paperOf(till.page)).slips).toHaveLength(1)
  } finally {
    // Devices end before the servers they talk to, also when a check above has failed.
    await Promise.all([till.end(), phone.end()])
    await servers.stop()
  }
})
