/*
 * Tests the time clock from the employee's card to the records on the server. The first test
 * prints a card, reads its code from the picture, and feeds it back through imitated scanner keys
 * and an imitated camera while the network is cut; the server is asked after it returns. The
 * second follows working hours, piece work, a manual entry and an advance, and checks the pay that
 * comes of them. Staff and goods are made by services run in the page, and the rest is done
 * through the screens as a user would.
 */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Locator, Page } from '@playwright/test'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { formatDisplayDate } from '../common/payroll/display'
import { formatBusinessDateYmd } from '../common/time/time'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, serverRecords, useService } from './support/till'

const SERVICES = { file: 'e2e/inPage/timeClock.ts', name: 'timeClockServices' }
const use = <Result>(page: Page, service: string, ...given: unknown[]) =>
  useService<Result>(page, SERVICES, service, ...given)
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const clockIn = (page: Page, name: string) => page.getByRole('button', { name: `Clock in ${name}` })
/**
 * Asks the server again and again until the matcher that follows is satisfied, since records
 * arrive there some time after the device has stored them.
 */
const onServer = (page: Page, table: string) =>
  expect.poll(() => serverRecords(page, table), { timeout: 60_000 })

/**
 * Reads the code off a screenshot of the card, so it tests what is really drawn. When no code is
 * found, it gives an empty string instead of failing, which lets a caller poll until the card is
 * complete.
 */
async function readCode(card: Locator): Promise<string> {
  // The reader's binary comes from the installed package, so that it need not be fetched.
  const wasm = await readFile(fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm')))
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } })
  const [found] = await readBarcodes(new Uint8Array(await card.screenshot()))
  return found?.text ?? ''
}

/** All keys in one go, as fast as a hand scanner's however slow this machine is. */
const scan = (page: Page, ...codes: string[]) =>
  page.evaluate(codes => {
    // Each code ends with Enter: "&7" would give "&", "7", "Enter". The focused element is looked
    // up anew for every key, because a key may move the focus. Such made-up events type nothing
    // into a field by themselves; whatever changes is the work of the page's own listeners.
    for (const key of codes.flatMap(code => [...code, 'Enter']))
      document.activeElement?.dispatchEvent(
        new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
      )
  }, codes)

/** Gives the window a camera. The returned function holds a picture before it. */
async function plugInCamera(page: Page, picture: Buffer) {
  // A handle, not a copy: the object stays in the page, where the timer below reads it and the
  // returned function changes it.
  const sight = await page.evaluateHandle(
    async address => {
      const card = Object.assign(new Image(), { src: address })
      // Before the picture is decoded its width and height may be 0, and the canvas would be too.
      await card.decode()
      const canvas = Object.assign(document.createElement('canvas'), {
        width: card.width,
        height: card.height,
      })
      const sight = { isShown: false }
      const pen = canvas.getContext('2d')
      // A canvas stream gives a new frame when something is painted. So even without a card one
      // pixel is painted every 100 ms, and the camera is alive but sees no code.
      setInterval(() => (sight.isShown ? pen?.drawImage(card, 0, 0) : pen?.fillRect(0, 0, 1, 1)), 100)
      // Puts itself before the browser's own methods, in this page alone. It has to happen before
      // the page asks for a camera, and a full load of the page would undo it.
      Object.assign(navigator.mediaDevices, {
        enumerateDevices: async () => [{ kind: 'videoinput', deviceId: 'one', label: 'Back' }],
        getUserMedia: async () => canvas.captureStream(),
      })
      return sight
    },
    `data:image/png;base64,${picture.toString('base64')}`,
  )
  // The next turn of the timer paints the card, and it stays in sight from then on.
  return () => sight.evaluate(one => Object.assign(one, { isShown: true }))
}

test('an ID card clocks in and out without a network, by scanner and by camera, and twice counts once', async ({
  newDevice,
}) => {
  test.slow()
  const device = await newDevice()
  const { page } = device
  await openShop(device)
  await use(page, 'hire', { name: 'Asha Perera' })
  const bandusCode = await use<string>(page, 'hire', { name: 'Bandu Silva' })
  await registerOf(page).open(1000)
  await onServer(page, 'employees').toHaveLength(2)
  // Without a service worker in control, the page could not count on its offline copy once the
  // network is cut.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await button(page, 'Open Employees').click()
  await button(page, 'Open Print ID Card').click()
  const card = page.getByRole('img', { name: 'ID card of Asha Perera' })
  // The card may still be drawing itself, so its code is read until one appears that begins with
  // "&".
  await expect.poll(() => readCode(card)).toMatch(/^&/)
  const code = await readCode(card)
  // The picture is taken while the card is on the screen, and the camera stands ready before the
  // scanner is opened.
  const showCard = await plugInCamera(page, await card.screenshot())
  await button(page, 'Back').click()
  await button(page, 'Open Scan ID').click()
  await expect(button(page, 'Rear camera')).toBeEnabled()

  device.network.cut()
  await scan(page, code, code)
  const popUp = page.getByRole('button', { name: /Clocked in$/ })
  await expect(popUp).toContainText('Asha Perera')
  // The message of the scanner has to be gone before the camera gets its turn.
  await expect(popUp).toBeHidden({ timeout: 20_000 })
  // Two scans in one go leave one card, still clocked in. Had the second counted, she would be
  // clocked out here.
  expect(await use(page, 'cards')).toEqual(['Asha Perera clocked_in'])
  // The same code now ends the shift that the scanner began.
  await showCard()
  await expect(page.getByRole('dialog').getByText('Clocked out')).toBeVisible({ timeout: 30_000 })
  await looksRight(page, 'id-camera')
  await button(page, 'Done').click()

  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Point of Sale').click()
  await expect(clockIn(page, 'Bandu Silva')).toBeVisible()
  // What a hand has left in the search bar is no part of the card.
  await page.locator('#till-search').fill('soap')
  await scan(page, bandusCode, bandusCode)
  await expect(button(page, 'Clock out Bandu Silva')).toBeVisible()
  // Neither the old word nor any character of the code may remain, or the next search would begin
  // with it.
  await expect(page.locator('#till-search')).toHaveValue('')
  await expect(page.getByText('Item not found')).toBeHidden()
  await looksRight(page, 'till-time-clock')
  // After "&" a part of the name is enough to find her. She has clocked out before, so this begins
  // a second timecard.
  await page.locator('#till-search').fill('&asha p')
  await page.getByRole('button', { name: 'Tap to clock in/out' }).click()
  await expect(button(page, 'Clock out Asha Perera')).toBeVisible()

  device.network.restore()
  // The lengths must agree too, so there are exactly three timecards: two for Asha, one for Bandu,
  // and none for the repeated scans.
  await onServer(page, 'timecards').toMatchObject([
    { employee_name: 'Asha Perera', status: 'clocked_out' },
    { employee_name: 'Bandu Silva', status: 'clocked_in' },
    { employee_name: 'Asha Perera', status: 'clocked_in' },
  ])
})

test('a day at a named place with piece work, a day entered by hand, and an advance', async ({
  newDevice,
}) => {
  test.slow()
  const device = await newDevice()
  const { page } = device
  const { password } = await openShop(device)
  const name = 'Herath Mudiyanselage Asha Kumari Wijesinghe'
  const choose = async () => {
    await typeInto(page.getByRole('combobox', { name: 'Employee' }), 'Herath')
    await page.getByRole('option', { name }).click()
  }
  await use(page, 'hire', { name, rate: 100, break_hours: 1, pay_for_products: 1, enable_working_place: 1 })
  // The code given here is what the keypad asks for at the manual entry below.
  await use(page, 'hire', { name: 'Bandu Silva', is_employees_admin: 1, is_cashier_admin: 1 }, '4711')
  await use(page, 'addItem', 'Candle', 25.5)
  // The right to earnings from the new item must have reached the server before the work begins.
  await onServer(page, 'employee_earnings_items').toHaveLength(1)
  await button(page, 'Open Employees').click()
  await clockIn(page, name).click()
  await typeInto(page.getByLabel('Enter Working Location:'), 'Main Store')
  await looksRight(page, 'working-place')
  await button(page, 'Clock In at Main Store').click()
  await clockIn(page, 'Bandu Silva').click()
  await button(page, 'OK').click()
  await expect(button(page, 'Clock out Bandu Silva')).toBeVisible()
  await looksRight(page, 'hub-time-clock')
  await onServer(page, 'timecards').toHaveLength(2)

  await button(page, 'Open Timecards').click()
  await expect(page.getByText('Main Store', { exact: true })).toBeVisible()
  await looksRight(page, 'timecards')
  await button(page, `Clock out ${name}`).click()
  // Three candles at 25.50 make the 76.50 of product earnings expected at the end.
  for (let count = 0; count < 3; count++) await page.getByRole('button', { name: 'Candle' }).click()
  await looksRight(page, 'clock-out')
  await button(page, 'Clock Out').click()

  await button(page, 'Manual Entry').click()
  await expect(page.getByText('Manual entry approval required')).toBeVisible()
  await looksRight(page, 'admin-approval')
  for (const digit of '4711') await button(page, digit).click()
  await choose()
  // Hours still to come are refused, whatever the time of this run.
  const yesterday = formatBusinessDateYmd(new Date(Date.now() - 86_400_000))
  await typeInto(page.getByRole('textbox', { name: 'Date' }), formatDisplayDate(yesterday))
  // Earlier than the beginning that the form proposes. The place is missing as well, and both
  // faults have to be named at once.
  await page.getByLabel('Clock Out Time').fill('05:00')
  await button(page, 'Save Manual Entry').click()
  await expect(page.getByText('Please select or enter a working place')).toBeVisible()
  await expect(page.getByText('Clock out must be after clock in')).toBeVisible()
  // The form's own beginning is kept. With nine hours in the expected record, that is 08:00.
  await page.getByLabel('Clock Out Time').fill('17:00')
  await page.getByRole('button', { name: /^Main Store/ }).click()
  await looksRight(page, 'manual-time-entry')
  await button(page, 'Save Manual Entry').click()

  await button(page, 'Advance Payment').click()
  // A wrong password must be refused and leave the question open for the right one.
  await typeInto(page.getByLabel('Password Required'), 'wrong one')
  await button(page, 'Verify Password').click()
  await expect(page.getByText('Invalid password')).toBeVisible()
  await typeInto(page.getByLabel('Password Required'), password)
  await button(page, 'Verify Password').click()
  await choose()
  await typeInto(page.getByLabel('Advance Amount (Rs.)'), '500')
  await button(page, 'Save Advance Payment').click()

  await onServer(page, 'salary_payments').toMatchObject([{ advance_payment: 500 }])
  // The manual day lasts 9 hours; less the break of 1 hour, 8 are paid at 100, which makes 800.
  // The order of the records and any further ones, such as Bandu's, do not matter.
  expect(await serverRecords(page, 'timecards')).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ status: 'clocked_out', working_place: 'Main Store', product_earnings: 76.5 }),
      expect.objectContaining({ total_hours: 9, working_hours: 8, balance: 800 }),
    ]),
  )
})
