/*
 * Sets up printers of four kinds through the screens and checks what arrives at them: USB, the
 * print helper, the network and Bluetooth in the Android app. The printers are simulated: inside
 * the page for USB and Android, and as services outside it for the helper and the network. What
 * the first three receive is decoded by `readEscPos` or by the helper and compared with `SLIP`,
 * while for Android the recorded calls of the shell are searched.
 */
import type { Locator, Page } from '@playwright/test'
import { startNetworkPrinter } from '../outside/printer/networkPrinter'
import { startPrintService } from '../outside/printer/printService'
import { readEscPos } from '../outside/printer/readEscPos'
import { installUsbPrinter } from '../outside/printer/usbPrinter'
import { installAndroidShell } from '../outside/shells/androidShell'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf } from './support/till'

/**
 * `toMatchObject` compares the length of lists, so this asks for exactly one slip, which was cut,
 * and for nothing in `unknown`. Further fields of the slip do not matter.
 */
const SLIP = { slips: [{ isCut: true }], unknown: [] }

test('a USB printer and the print helper are set up, and a test slip comes out of each', async ({
  newDevice,
}) => {
  const till = await newDevice()
  const { page } = till
  // An init script runs before the scripts of the page at every load, so it has to be added before
  // the shop is opened.
  await page.addInitScript(installUsbPrinter, { isAuthorised: false })
  // Several runs share this computer, and the port of the helper is always the same.
  const helper = await startPrintService()
  // The page calls the fixed port, and the request is passed on to the address of this run's own
  // helper. Method and body go along, but of the URL only the path does.
  await page.route('http://localhost:9753/**', async route => {
    const { pathname } = new URL(route.request().url())
    // Whoever asked may be gone: the page is loaded anew meanwhile.
    await route
      .fetch({ url: `http://${helper.address}${pathname}` })
      .then(response => route.fulfill({ response }))
      .catch(() => route.abort().catch(() => {}))
  })
  await openShop(till)

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const choose = async (name: string) => {
    await page.getByRole('combobox', { name: 'Receipt printer' }).click()
    await page.getByRole('option', { name }).click()
  }
  await press('Open menu')
  await press('Printer Settings')

  await page.getByText('Add USB printer').click()
  await press('Add USB…')
  await page.getByLabel('Printer name').fill('Counter')
  await page.keyboard.press('Enter')
  await choose('Counter (USB) — connected')
  await press('Test')
  await expect(page.getByText('POS test print sent')).toBeVisible()
  // The jobs are kept in the page and have to be fetched from there. Without a job, the default
  // hands an empty list to the decoder, so the comparison fails and not the unpacking.
  const [job = []] = await page.evaluate(() => window.usbPrinter.jobs)
  expect(readEscPos(Uint8Array.from(job))).toMatchObject(SLIP)

  await page.getByText('Local print server (optional helper)').click()
  await expect(page.getByText('2 printer(s) ready')).toBeVisible()
  await choose('Localhost POS (helper online)')
  await press('Test')
  // Exactly one job may be here, so the slip that went to the USB printer before must not have
  // come to the helper too.
  await expect.poll(() => helper.jobs).toMatchObject([SLIP])
  // The helper keeps running and now reports this fault, whose text has to reach the user.
  helper.fault = 'Out of paper'
  await press('Test')
  await expect(page.getByText('POS: Out of paper')).toBeVisible()
  helper.close()
})

test('a network printer is tested and added, prints through the server, and is edited at the till', async ({
  newDevice,
}) => {
  // Triples the time limit, from the 180 seconds of the configuration to nine minutes.
  test.slow()
  const till = await newDevice()
  const { page } = till
  const printer = await startNetworkPrinter()
  // Decodes the jobs anew at each call, so that a poll sees those that came in meanwhile.
  const paper = () => printer.jobs.map(readEscPos)
  // Test is a button of the form as well as of the page, so `within` tells which one is meant. The
  // exact name keeps “Test print” out.
  const press = (name: string, within: Page | Locator = page) =>
    within.getByRole('button', { name, exact: true }).click()
  await openShop(till)
  await registerOf(page).open(1000)
  await press('Open Printer Settings')

  const section = page.locator('details', { hasText: 'Add network POS printer' })
  await section.locator('summary').click()
  await section.getByLabel('Name').fill('Kitchen')
  await section.getByLabel('IP / Host').fill('10.1.2.3')
  await press('Test', section)
  // This address is refused by the server, so the advice to add the printer manually must not
  // appear.
  await expect(section.getByRole('status')).toContainText('not among the printers that the server may reach')
  await expect(section.getByText('use Add manually')).toBeHidden()
  await section.getByLabel('IP / Host').fill(printer.host)
  await section.getByLabel('Port').fill(String(printer.port))
  // The failed test was for the former address. Add opens only after a test of the one that now
  // stands in the fields.
  await expect(section.getByRole('button', { name: 'Add', exact: true })).toBeDisabled()
  await press('Test', section)
  await expect(section.getByRole('status')).toHaveText('OK: Test print sent successfully')
  await looksRight(page, 'network-printer')
  await press('Add', section)
  await expect(page.getByText('Your saved printers (1)')).toBeVisible()
  // Folded up, the form hides its own Test button. Roles are looked up among visible elements
  // only, so the next Test is the one of the page.
  await section.locator('summary').click()
  await page.getByRole('combobox', { name: 'Receipt printer' }).click()
  await page.getByRole('option', { name: 'Kitchen (Network)' }).click()
  await press('Test')
  // One slip came from the test in the form and one from the printer that was chosen afterwards.
  await expect.poll(paper).toMatchObject([SLIP, SLIP])
  await page.getByRole('combobox', { name: 'Receipt printer' }).click()
  // Moves the receipts away from Kitchen, so that its return further down can only come from “Set
  // as default”.
  await page.getByRole('option', { name: 'Print dialog of this device' }).click()
  await expect(page.getByText('“Print” opens the print dialog of this device')).toBeVisible()

  await press('Back to dashboard')
  await page
    .getByRole('button', { name: /^(Point of Sale|POS)$/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Settings' }).click()
  const card = page.getByRole('listitem', { name: 'Kitchen' })
  await press('Edit', card)
  const form = page.getByRole('dialog', { name: 'Edit Printer' })
  await form.getByLabel('Paper Width (mm)').fill('58')
  await form.getByLabel('Set as default').check()
  await looksRight(page, 'printer-form')
  await press('Save', form)
  await expect(card).toContainText('58mm')
  // Receipts go there now.
  await expect(page.getByText('Kitchen (Network)')).toBeVisible()
  await looksRight(page, 'printers-tab')
  // Switched off after the form was saved, so that only the test print meets a printer that does
  // not answer.
  printer.switchOff()
  await press('Test print', card)
  await expect(page.getByRole('alertdialog', { name: 'Test Print Failed' })).toContainText('not reachable')
})

test('the Android app adds a paired printer, connects to it and prints there', async ({ newDevice }) => {
  const phone = await newDevice()
  const { page } = phone
  await openShop(phone)
  // Put into the page that is already loaded, so it would be gone after a reload. `methods` names
  // what the app offers, and `answers` sets the reply of two of them.
  await page.evaluate(installAndroidShell, {
    methods: [
      ...['getInfo', 'listPrinters', 'listBluetoothPrinters', 'addPrinter'],
      ...['connectPrinter', 'disconnectBluetoothPrinter', 'printRaw'],
    ],
    answers: {
      getInfo: { bluetoothPrinters: true },
      listBluetoothPrinters: { devices: [{ device: '00:11:22:33:44:55', name: 'Pocket printer' }] },
    },
  })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  async function pick(field: string, option: string) {
    await page.getByRole('combobox', { name: field }).click()
    await page.getByRole('option', { name: option }).click()
  }
  await press('Open Printer Settings')
  await pick('Connection', 'Bluetooth Classic')
  await press('Find paired printers')
  // Pressed before a printer was picked, the button only asks for one. The same press works once
  // the choice is made.
  await press('Add Android printer')
  await expect(page.getByText('Find and select the paired Bluetooth printer.')).toBeVisible()
  // The option shows the end of the address, here 44:55 of 00:11:22:33:44:55.
  await pick('Paired printer', 'Pocket printer · 44:55')
  await press('Add Android printer')
  await press('Connect')
  await expect(page.getByText('Connected · ready to print')).toBeVisible()
  await looksRight(page, 'android-printers')
  await pick('Receipt printer', 'Pocket printer (Bluetooth)')
  await press('Test')
  await expect(page.getByText('POS test print sent')).toBeVisible()
  // The expression is given as text because `shellCalls` is a global of the page. One fitting call
  // among the others is enough.
  expect(await page.evaluate('shellCalls')).toContainEqual({
    name: 'printRaw',
    args: expect.objectContaining({ id: 'android:1' }),
  })
})
