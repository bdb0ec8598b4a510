/*
 * Trades for a month on three devices with a server and a clock of their own, and enters
 * everything a second time in a ledger beside the app. The office and the counter are worked
 * mostly through their screens, the stall through services in its page and partly offline. `begin`
 * sets the time and the periods that the ledger's next entries count for, so it has to come before
 * the trade of that day. At the end the devices, the server and the reports must all show the
 * ledger's figures.
 */
import type { Page } from '@playwright/test'
import { Cashier } from './support/cashier'
import type { Device } from './support/device'
import { Ledger } from './support/ledger'
import { openOnlineShop } from './support/onlineShop'
import { OtherDevice } from './support/otherDevice'
import { type OwnServers, startOwnServers } from './support/ownServers'
import { openShop, signIn } from './support/shop'
import { ShopClock } from './support/shopClock'
import { expect, test } from './support/test'
import { useService } from './support/till'

const MONTH = { file: 'e2e/inPage/month.ts', name: 'monthServices' }
const PATIENT = { timeout: 60_000 }
const PRICES = { Soap: 150, Tea: 500, Rice: 240, Oil: 900 }
/**
 * The ledger takes this as a fraction, the payment method below as a percentage: 100 * 0.02 = 2.
 */
const COMMISSION = 0.02

const DAYS = ['1 December', '2 December', '15 December', '31 December', '1 January']
/**
 * '2 December' becomes 2025-12-02 and '1 January' becomes 2026-01-01. Any month but January counts
 * as December 2025.
 */
const dateOf = (day: string) => {
  const [date = '', month] = day.split(' ')
  return `${month === 'January' ? '2026-01' : '2025-12'}-${date.padStart(2, '0')}`
}
/**
 * The keys are the names that the ledger puts after "of", as in 'pay of 2 December', so that a
 * device's figures can be compared with it by name.
 */
const PERIODS = {
  December: { start: '2025-12-01', end: '2025-12-31' },
  January: { start: '2026-01-01', end: '2026-01-31' },
  ...Object.fromEntries(DAYS.map(day => [day, { start: dateOf(day), end: dateOf(day) }])),
}

const use = <Result = void>({ page }: Device, service: string, ...given: unknown[]) =>
  useService<Result>(page, MONTH, service, ...given)
/**
 * The last match, because a dialog may repeat the name of a button on the page beneath it. `exact`
 * has no effect on a pattern.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
/**
 * One side may list a figure as 0 that the other has never heard of. Without the zeros the two are
 * equal.
 */
const withoutZeros = (figures: object) =>
  Object.fromEntries(Object.entries(figures).filter(([, figure]) => figure))

async function visit(page: Page, name: string) {
  await page.goto('/app/')
  // A tile may also say what waits there.
  await page.getByRole('button', { name: new RegExp(`^Open ${name}(,|$)`) }).click()
}

/** Into the dialog of a payment: one of ours names our account, a customer's has its number. */
async function fillCheque(page: Page, amount: string, fields: Record<string, string>) {
  const dialog = page.getByRole('dialog')
  // Five days after the day on which the test writes the cheque.
  await field(page, 'Date *').fill('20.12.2025')
  await field(page, 'Amount *').fill(amount)
  await dialog.getByRole('button', { name: /^Cash Physical cash/ }).click()
  await dialog.getByRole('button', { name: /^Cheque/ }).click()
  await dialog.getByRole('button', { name: /^Bank Available/ }).click()
  // Only a cheque of ours comes with an account number, so only then a new account is entered. A
  // customer's brings a cheque number instead.
  if ('Account number *' in fields) await dialog.getByRole('button', { name: /^New account/ }).click()
  await page.getByRole('combobox', { name: 'Bank *' }).click()
  await page.getByRole('option', { name: 'Sampath Bank' }).click()
  for (const [name, text] of Object.entries(fields)) await field(page, name).fill(text)
}

async function serverFigures({ query }: OwnServers): Promise<Record<string, number>> {
  // The names are built like those in the ledger. Drawers have no name here and are numbered by
  // the time they were opened, so the test has to open its 'drawer 1' to 'drawer 5' in that order.
  const rows = await query<{ name: string; figure: number }>(
    `select name, figure::float from (
       select 'stock of ' || (data->>'product_name') as name, data->>'stock' as figure from products
       union all select 'cost of ' || (data->>'product_name'), data->>'average_cost' from products
       union all select 'due of ' || (data->>'customer_name'), data->>'current_balance' from customers
       union all select 'account ' || (data->>'account_name'), data->>'current_balance' from accounts
       union all select 'voucher ' || code, balance::text from gift_vouchers
       union all select 'counted in drawer ' || row_number() over (order by data->>'opened_at'), data->>'closing_cash'
         from cash_registers) figures`,
  )
  return Object.fromEntries(rows.map(({ name, figure }) => [name, figure]))
}

test('a month of trade comes to the same figures on every device, on the server and in a ledger kept beside it', async ({
  newDevice,
}) => {
  test.setTimeout(600_000)
  // The clock comes first because the servers start with its settings, and the servers come before
  // the devices, which need a port.
  const clock = await ShopClock.start('2025-12-01T08:00:00+05:30')
  const servers = await startOwnServers('own', clock.serverSettings)
  const start = () => newDevice('till', { port: servers.ports[0], clockAheadInMs: clock.aheadInMs })
  const devices = await Promise.all([start(), start(), start()])
  const [office, counter, stall] = devices
  clock.follow(...devices)
  const { page } = office
  const till = new Cashier(counter.page)
  const books = new Ledger(PRICES, COMMISSION)
  // With '2 December' the ledger's periods become '2 December' and 'December', so one sale counts
  // for the day and for the month.
  const begin = async (day: string, time: string) => {
    await clock.setTo(`${dateOf(day)}T${time}:00+05:30`)
    books.periods = [day, String(day.split(' ')[1])]
  }
  const everybodyIsInStep = async () => {
    for (const device of devices) await expect.poll(() => use(device, 'isInStep'), PATIENT).toBe(true)
  }
  /** What is sold with an old cost has another profit. */
  const everybodyKnows = async (...products: string[]) => {
    // Awaited after goods have come in and before anybody sells them, with stock and average cost
    // checked together.
    for (const device of devices)
      for (const product of products)
        await expect
          .poll(() => use(device, 'shelf', product), PATIENT)
          .toEqual([books.read(`stock of ${product}`), books.read(`cost of ${product}`)])
  }

  try {
    const shop = await openShop(office)
    const other = await OtherDevice.signIn(shop, String(servers.ports[0]))
    const cashier = await other.hire(shop, [])
    await Promise.all([signIn(counter, shop), signIn(stall, cashier)])
    for (const device of [counter, stall])
      await expect(device.page.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible(
        PATIENT,
      )
    /** The bills' numbers and the voucher's code. */
    const numbers = { voucher: '', change: '', weighed: '', split: '', credit: '', taxed: '', plain: '' }

    await test.step('the shop is stocked', async () => {
      await begin('1 December', '08:00')
      await button(page, 'Open Suppliers').click()
      await button(page, 'Add Supplier').click()
      await field(page, 'Supplier Name *').fill('Lanka Traders')
      await button(page, 'Save Supplier').click()
      await page.getByRole('button', { name: /Lanka Traders/ }).click()
      await button(page, 'Actions').click()
      await page.getByRole('menuitem', { name: 'Add Supplier Bill' }).click()
      await field(page, 'Bill Amount *').fill('40000')
      await field(page, 'Bill Amount *').press('Enter')
      await expect(page.getByRole('button', { name: /Bill-01/ })).toBeVisible()
      books.add({ 'owed to Lanka Traders': 40_000 })

      await visit(page, 'Products')
      await page
        .getByRole('button', { name: /Add Product/ })
        .first()
        .click()
      await page.getByRole('combobox', { name: 'Supplier', exact: true }).fill('Lanka')
      await page.getByRole('option', { name: 'Lanka Traders' }).click()
      await page.getByRole('combobox', { name: 'CATEGORY' }).fill('Bath')
      await page.getByRole('combobox', { name: /Item Name/ }).fill('Soap')
      await page.getByLabel('Stock quantity', { exact: true }).fill('100')
      await page.getByLabel('Total Cost', { exact: true }).fill('10000')
      await page.getByLabel('Sale Price', { exact: true }).fill(String(PRICES.Soap))
      await page.getByLabel('Sale Price', { exact: true }).press('Enter')
      await button(page, /Save Product with Stickers/).click()
      await expect(page.getByRole('region', { name: 'Supplier bill summary' })).toContainText('Rs. 30,000')
      // 10,000 for 100 pieces is a cost of 100 each. The soap is taken from the supplier's bill of
      // 40,000, which leaves the 30,000 shown above.
      books.receive('Soap', 100, 100)
      for (const [product, pieces, cost] of [
        ['Tea', 60, 300],
        ['Rice', 50, 180],
      ] as const) {
        await use(office, 'addProduct', product, PRICES[product])
        await use(office, 'receive', product, pieces, cost)
        books.receive(product, pieces, cost)
      }

      await use(office, 'addAccount', 'Bank')
      // Cash is booked without a commission, card payments with 2 percent. Polled, because a
      // device may not be able to link a method at the first attempt.
      for (const [code, account, percent] of [
        ['cash', 'Cash', 0],
        ['card', 'Bank', 100 * COMMISSION],
      ])
        await expect.poll(() => use(office, 'link', code, account, percent), PATIENT).toBe(true)
      await use(office, 'hire', 'Asha', 100)
      numbers.voucher = await use(office, 'makeVoucher', 1000)
      await everybodyKnows('Soap', 'Tea', 'Rice')
    })

    await test.step('1 December: sales of every kind', async () => {
      // To be called once the payment has been pressed: it waits for the bill, keeps its number
      // under `name` for the returns of the next day, and enters the sale in drawer 1.
      const sell = async (
        name: keyof typeof numbers,
        goods: Record<string, number>,
        paid: Record<string, number>,
        more?: object,
      ) => {
        numbers[name] = await till.isPaid()
        books.sell(numbers[name], 'drawer 1', goods, paid, more)
      }
      await till.press('Open Point of Sale')
      await till.open(5000)
      books.add({ 'drawer 1': 5000 })

      await till.ringUp('Soap', 'Soap')
      // 500 is handed over for two soaps at 150. The ledger gets 300, since the other 200 goes
      // back as change.
      await till.type('500', /^Cash/)
      await sell('change', { Soap: 2 }, { Cash: 300 })

      await till.ringUp('Rice')
      // One unit and another half make 1.5, and 1.5 * 240 = 360.
      await till.type('0.5', '+')
      await till.press(/^Card/)
      await sell('weighed', { Rice: 1.5 }, { Card: 360 })

      await till.ringUp('Tea', 'Soap')
      await till.press(/^TOTAL/)
      // 500 + 150 = 650, less 65 is 585. With 195 paid in cash, 390 is left for the card.
      await till.type('65', '−')
      await till.type('195', /^Cash/)
      await till.press(/^Card/)
      await sell('split', { Tea: 1, Soap: 1 }, { Cash: 195, Card: 390 }, { off: 65 })

      await till.ringUp('Tea')
      await till.press('Charges')
      await counter.page.getByLabel('Charge Name').fill('Delivery')
      await counter.page.getByLabel('Amount (Rs.)').fill('100')
      await till.press('Add Charge & Apply')
      // The tea at 500 and the delivery at 100 make a due of 600 for Nimal.
      await till.type('0771234567', /^Credit Sale/)
      await counter.page.getByLabel('Customer Name').fill('Nimal')
      await till.press('Save and finish credit sale')
      await sell('credit', { Tea: 1 }, { Credit: 600 }, { charge: 100, customer: 'Nimal' })

      await till.ringUp('Soap')
      await till.press('Charges')
      await counter.page.getByLabel('Tax (Rs.)').fill('27')
      await till.press('Apply')
      await till.press(/^Cash/)
      await sell('taxed', { Soap: 1 }, { Cash: 177 }, { tax: 27 })

      await till.ringUp('Soap')
      await till.press(/^Cash/)
      await sell('plain', { Soap: 1 }, { Cash: 150 })

      // This voucher has not been sold yet, so scanning it puts it in the cart as goods. Scanned
      // again on the next day, it pays.
      await till.scan(numbers.voucher)
      await expect(counter.page.getByRole('radio', { name: 'No expiry' })).toBeFocused()
      await counter.page.keyboard.press('Enter')
      await expect(counter.page.getByText(`Gift Voucher ${numbers.voucher}`)).toBeVisible()
      await till.press(/^Cash/)
      await till.isPaid()
      books.sellVoucher(numbers.voucher, 'drawer 1', 1000)

      await till.press('+ Add')
      await button(counter.page, 'Others').click()
      await field(counter.page, 'Amount (Rs.) *').fill('250')
      await field(counter.page, 'Notes *').fill('Buns')
      await button(counter.page, 'Add Expense').click()
      await expect(counter.page.getByRole('dialog')).toBeHidden()
      books.spend('drawer 1', 250)
      await use(counter, 'cashIn', 500)
      books.add({ 'drawer 1': 500 })
      // 5000 at the start, sales of 300, 195, 177 and 150, the voucher's 1000, less 250 for buns,
      // plus 500 put in: 7072. The -10 makes the count differ from that.
      await till.close(books.close('drawer 1', 5000, -10))
    })

    await test.step('2 December: returns, payments and a bill that grows, and a stall without a network', async () => {
      await begin('2 December', '08:00')
      await till.open(4000)
      books.add({ 'drawer 2': 4000 })
      await stall.goOffline()
      await use(stall, 'openRegister', 2000)
      books.add({ 'drawer 3': 2000 })
      await use(stall, 'addCustomer', 'Kamala')
      // The stall's bills get their numbers from the test, so that they can be refunded by name
      // later. Four soaps and 0.75 of rice make 600 + 180 = 780.
      await use(stall, 'sell', 'STALL1', { Soap: 4, Rice: 0.75 }, 'cash')
      books.sell('STALL1', 'drawer 3', { Soap: 4, Rice: 0.75 }, { Cash: 780 })
      await use(stall, 'sell', 'STALL2', { Tea: 2 }, 'credit_sale', 'Kamala')
      books.sell('STALL2', 'drawer 3', { Tea: 2 }, { Credit: 1000 }, { customer: 'Kamala' })
      await use(stall, 'refund', 'STALL1', { Soap: 1 })
      books.refund('STALL1', 'drawer 3', { Soap: 1 })
      // This bill was not paid, so the refund lowers what Kamala owes, from 1000 to 500, and takes
      // no cash from the drawer.
      await use(stall, 'refund', 'STALL2', { Tea: 1 })
      books.refund('STALL2', 'drawer 3', { Tea: 1 })

      await till.ringUp('Tea', 'Tea', 'Tea', 'Tea')
      await till.type('800', /^Cash/)
      await till.press(/^Card/)
      books.sell(await till.isPaid(), 'drawer 2', { Tea: 4 }, { Cash: 800, Card: 1200 })
      for (const [bill, product] of [
        ['change', 'Soap'],
        ['split', 'Tea'],
        ['credit', 'Tea'],
        ['taxed', 'Soap'],
      ] as const) {
        const number = numbers[bill]
        await till.takeBack(number, 'Refund', product)
        // Both soaps of the 'change' bill come back, and one piece of each other bill. The bills
        // are from 1 December, but the refunds count for 2 December and for drawer 2. Nimal's due
        // falls by the tea's 500 to 100, because the delivery charge stays.
        books.refund(number, 'drawer 2', { [product]: bill === 'change' ? 2 : 1 })
      }
      await till.takeBack(numbers.weighed, 'Exchange', 'Rice')
      await till.ringUp('Tea')
      await till.press(/^Tokens/)
      await till.press('Call Token')
      await till.press(/^Cash/)
      // The returned rice gives a token of 360, so 140 of the tea's 500 is left to pay in cash.
      // The ledger enters it as one sale with a negative quantity of rice.
      books.sell(await till.isPaid('Rs. 140'), 'drawer 2', { Tea: 1, Rice: -1.5 }, { Cash: 140 })
      books.add({ 'exchanges of 2 December': 360, 'exchanges of December': 360 })

      await till.ringUp('Soap', 'Soap')
      await till.scan(numbers.voucher)
      await counter.page.getByLabel('Amount to use').press('Enter')
      books.sell(await till.isPaid(), 'drawer 2', { Soap: 2 }, { 'Gift voucher': 300 })
      // Two soaps take 300 of the voucher's 1000, which leaves 700.
      books.add({ [`voucher ${numbers.voucher}`]: -300 })

      await till.recall(numbers.plain)
      await till.line('Soap').click()
      await till.type('2', '+')
      await till.press(/^Cash/)
      await till.isPaid('Rs. 450')
      // The recalled bill grows from one soap to three, 450 in all, of which 150 was paid before.
      // The two new soaps count for 1 December, the day of the bill, while their 300 lies in
      // today's drawer.
      books.extend(['1 December', 'December'], 'drawer 2', { Soap: 2 }, { Cash: 300 })

      await till.type('60', 'Add payment')
      await till.press(/Nimal.*Due Rs. 100/)
      await till.press(/^Cash/)
      await expect(counter.page.getByText(/Nimal.* · Due: Rs. 40$/)).toBeVisible()
      // Paying a due is no sale: only the due and the place where the money goes change. Here that
      // is the drawer, for the card below it is the bank account.
      books.add({ 'due of Nimal': -60, 'drawer 2': 60 })
      await till.type('20', 'Add payment')
      await till.press(/Nimal.*Due Rs. 40/)
      await till.press(/^Card/)
      await expect(counter.page.getByText(/Nimal.* · Due: Rs. 20$/)).toBeVisible()
      books.add({ 'due of Nimal': -20, 'account Bank': 20 })

      await use(office, 'work', 'Asha', '2025-12-01', '08:00', '17:00')
      // `add` takes each name as it is written, so the day of the work is given in full although
      // the ledger stands at 2 December.
      books.add({ 'pay of 1 December': 800, 'pay of December': 800 })
      await till.close(books.close('drawer 2', 4000))
      await use(stall, 'closeRegister', books.close('drawer 3', 2000))
    })

    await test.step('15 December: a delivery, an order, cheques and an advance', async () => {
      await begin('15 December', '09:00')
      await stall.goOnline()
      await everybodyIsInStep()
      // A device that has not heard of the stall's sales yet would count them twice.
      await everybodyKnows('Tea', 'Rice')
      // As much as there is, so that the average lies in the middle.
      const tea = books.read('stock of Tea')
      await use(office, 'receive', 'Tea', tea, 320)
      // As many pieces at 320 as there were at 300 bring the average cost to 310.
      books.receive('Tea', tea, 320)
      await use(office, 'countStock', 'Rice', 45)
      // `add` takes changes and not totals, so the count is entered as a difference. From 50 came
      // 1.5 and 0.75 off and 1.5 back, so it is 45 - 49.25 = -4.25.
      books.add({ 'stock of Rice': 45 - books.read('stock of Rice') })

      const oil = { product_name: 'Oil', selling_price: PRICES.Oil, initial_stock: 10, average_cost: 700 }
      const { slug, ids } = await openOnlineShop(other, [oil])
      books.receive('Oil', 10, 700)
      await other.askShop(`${slug}/orders`, {
        order_key: crypto.randomUUID(),
        ...{ customer_name: 'Sunil', customer_phone: '0719876543', customer_address: 'Lake Road 5' },
        ...{ delivery_option_id: 'courier', delivery_charge: 300, packing_charge: 50 },
        payment_method: 'Bank Transfer',
        items: [{ product_id: ids[0], unit_price: PRICES.Oil, quantity: 2 }],
      })
      await visit(page, 'Shopfront')
      await page.getByRole('tab', { name: /^Orders/ }).click()
      await page.getByRole('button', { name: /#1 · Sunil/ }).click()
      await button(page, 'Confirm').click()
      await expect(page.getByText(/Order confirmed/)).toBeVisible()
      // Entered only after the office has confirmed the order. 2 * 900 for the oil and 300 + 50
      // for delivery and packing make 2150, which goes to the bank and through no drawer.
      books.sell('online', 'no drawer', { Oil: 2 }, { Bank: 2150 }, { charge: 350 })

      await visit(page, 'Suppliers')
      await page.getByRole('button', { name: /Lanka Traders/ }).click()
      await page.getByTitle('Create payment for outstanding balance').click()
      await fillCheque(page, '15000', { 'Account holder *': 'Perera Stores', 'Account number *': '001234' })
      await button(page, 'Create Transaction').click()
      await expect(page.getByRole('dialog')).toBeHidden()
      // Our cheque lowers what we owe at once, but the bank account only when it is marked as paid
      // on 31 December.
      books.add({ 'owed to Lanka Traders': -15_000 })

      await visit(page, 'Customers')
      await page.getByRole('button', { name: /^Kamala/ }).click()
      await button(page, 'Add Payment').click()
      await fillCheque(page, '300', { 'Cheque number *': '0001' })
      await button(page, 'Record Payment').click()
      // Nothing is entered for this cheque yet. Kamala's due falls only when the cheque is
      // completed.
      await expect(page.getByRole('dialog')).toBeHidden()

      await everybodyKnows('Tea')
      await till.open(1000)
      books.add({ 'drawer 4': 1000 })
      await till.ringUp('Tea')
      await till.press(/^Cash/)
      books.sell(await till.isPaid(), 'drawer 4', { Tea: 1 }, { Cash: 500 })
      await use(counter, 'payExpense', 'Salary', 200, 'Asha')
      books.spend('drawer 4', 200)
      // The salary leaves the drawer and also settles part of what Asha has earned: 800 - 200 =
      // 600 for December.
      books.add({ 'pay of 15 December': -200, 'pay of December': -200 })
      // 1000 + 500 - 200 = 1300 in drawer 4.
      await till.close(books.close('drawer 4', 1000))
    })

    await test.step('31 December: the cheques clear, and the stall sells past midnight without a network', async () => {
      await begin('31 December', '18:00')
      await visit(page, 'Suppliers')
      await page.getByRole('button', { name: /Lanka Traders/ }).click()
      await page.getByRole('button', { name: /Payment.*Pending/ }).click()
      await page.getByRole('menuitem', { name: 'Mark as paid' }).click()
      await button(page, 'Mark as paid').click()
      await expect(page.getByRole('button', { name: /Payment.*Completed/ })).toBeVisible()
      books.add({ 'account Bank': -15_000 })
      await visit(page, 'Customers')
      await page.getByRole('button', { name: /^Kamala/ }).click()
      await page.getByRole('button', { name: /Cheque #0001/ }).click()
      await button(page, 'Mark completed').click()
      await expect(page.getByRole('region', { name: 'Customer account summary' })).toContainText('Rs. 200')
      // Of Kamala's 1000, the returned tea took 500 and the cheque takes 300, so the 200 shown
      // above is left.
      books.add({ 'account Bank': 300, 'due of Kamala': -300 })

      await use(stall, 'openRegister', 1000)
      books.add({ 'drawer 5': 1000 })
      await stall.goOffline()
      // The time is set anew for each side of midnight. The two sales share a drawer but belong to
      // different days, months and years.
      await begin('31 December', '23:58')
      await use(stall, 'sell', 'DEC031', { Tea: 3 }, 'cash')
      books.sell('DEC031', 'drawer 5', { Tea: 3 }, { Cash: 1500 })
      await begin('1 January', '00:00')
      await use(stall, 'sell', 'JAN001', { Soap: 2 }, 'cash')
      books.sell('JAN001', 'drawer 5', { Soap: 2 }, { Cash: 300 })
      await use(stall, 'refund', 'DEC031', { Tea: 1 })
      // The bill is from December, but its refund comes after midnight and counts for 1 January.
      books.refund('DEC031', 'drawer 5', { Tea: 1 })
      // 1000 + 1500 + 300 - 500 = 2300 in drawer 5.
      await use(stall, 'closeRegister', books.close('drawer 5', 1000))
      await stall.goOnline()
    })

    await test.step('all agree', async () => {
      // The stall has only just come online, so its last sales may still be on their way.
      await everybodyIsInStep()
      const wanted = withoutZeros(books.figures)
      for (const [index, device] of devices.entries()) {
        // A function, so that each attempt asks the device anew.
        const figures = () =>
          use<object>(device, 'figures', PERIODS, numbers.voucher, 'Asha').then(withoutZeros)
        await expect.poll(figures, { ...PATIENT, message: `figures of device ${index + 1}` }).toEqual(wanted)
      }
      const stored = await serverFigures(servers)
      // Compared by the names that the server stores. The ledger's other figures, such as those by
      // period, are left to the devices above.
      expect(stored).toEqual(Object.fromEntries(Object.keys(stored).map(name => [name, books.read(name)])))

      await visit(page, 'Reports')
      await button(page, 'Choose dates').click()
      // The clock stands at 1 January, so the last month is December.
      await button(page, 'Last Month').click()
      // The card for the gross profit has to show the net profit too, so it is looked at twice.
      for (const [card, figure] of [
        ['Total sales', 'sales'],
        ['Gross profit', 'gross profit'],
        ['Gross profit', 'net profit'],
      ])
        await expect(page.getByRole('region', { name: card })).toContainText(
          `Rs. ${books.read(`${figure} of December`).toLocaleString('en-US')}`,
        )
    })
  } finally {
    // Also after a failure. The devices came from `newDevice`, so they are not ended here.
    await servers.stop()
    await clock.end()
  }
})
