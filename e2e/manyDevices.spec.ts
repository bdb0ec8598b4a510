/*
 * Lets tills, a travelling owner and an online shop trade at once while networks, windows, servers
 * and the database fail, then checks that every sale is there once and that all agree. Whoever
 * trades notes it in one shared `Truth`, and `disturb` causes faults until the work is done. There
 * are two such rounds, with one more till joining in between. `expectAgreement` then holds the
 * database against `Truth`, and each device against the database.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expectBooksKept, type StoredRow, VOUCHER_VALUE, voucherBalances } from './support/books'
import { Device } from './support/device'
import { OnlineTrade } from './support/onlineTrade'
import { OtherDevice } from './support/otherDevice'
import { type OwnServers, startOwnServers } from './support/ownServers'
import { addBranch, goToBranch, openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { randomFrom, Truth, Worker } from './support/trade'
import { Traveller } from './support/traveller'

const HOUR = 3_600_000
/** Of each device. */
const STEPS = Number(process.env.RANDOM_STEPS) || 100
/** The same seed gives the same steps and faults. What meets what also depends on the machine. */
const SEED = Number(process.env.RANDOM_SEED) || Math.floor(Math.random() * 1_000_000)

// With 100 steps this allows 640 seconds for each test.
test.describe.configure({ timeout: 240_000 + STEPS * 4_000 })

/** Whatever can happen to a till, its windows, its network, the server and the database, until `isOver`. */
async function disturb(workers: Worker[], servers: OwnServers, seed: number, isOver: () => boolean) {
  // The three loops below draw from this one generator, so which of them gets which number depends
  // on how their waits fall.
  const random = randomFrom(seed)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T // there is always one
  const faults: ((worker: Worker) => Promise<unknown>)[] = [
    async ({ device }) => {
      device.network.cut()
      await sleep(random() * 4_000)
      device.network.restore()
    },
    async ({ device }) => {
      device.network.delay(random() * 600)
      await sleep(random() * 3_000)
      device.network.delay(0)
    },
    async ({ device }) => device.network.loseNextAnswer(),
    async worker => interrupt(worker, () => worker.device.page.reload()),
    async worker =>
      interrupt(worker, async () => {
        await worker.device.kill()
        await worker.device.restart()
      }),
  ]
  // A cut or a delay lasts its whole time before the next fault is picked, so these two never
  // overlap here. Reloads and kills only join the queue in `isBack` and go on in the background.
  const disturbDevices = async () => {
    for (; !isOver(); await sleep(random() * 800)) await pick(faults)(pick(workers))
  }
  const openWindows = async () => {
    for (; !isOver(); await sleep(random() * 1_000)) {
      const worker = pick(workers)
      // Joined to `isBack` so that no window is opened while the device is being reloaded or
      // killed, and so that a later interruption waits until this window has been opened.
      worker.isBack = worker.isBack.then(() => openSecondWindow(worker))
      await worker.isBack
      await sleep(random() * 6_000)
      await worker.secondWindow?.close().catch(() => {})
    }
  }
  const crashServers = async () => {
    for (let turn = 0; !isOver(); turn++) {
      const downAt = Date.now()
      // Odd turns crash one server, even turns the database, which therefore goes first.
      if (turn % 2) await servers.crash(Math.floor(random() * servers.ports.length), random() * 2_000)
      else await servers.restartDatabase(pick(['shutdown', 'crash'] as const))
      // As long as it was down: on a slow machine nobody would be answered between two faults.
      await sleep(1_000 + random() * 5_000 + Date.now() - downAt)
    }
  }
  await Promise.all([disturbDevices(), openWindows(), crashServers()])
  // The loops have ended, but a worker may still be on his way back. Without this wait the next
  // round or the checks could meet a page that is not open yet.
  await Promise.all(workers.map(worker => worker.isBack))
}

async function openSecondWindow(worker: Worker): Promise<void> {
  const page = await worker.device.page.context().newPage()
  try {
    await page.goto('/app/')
    await page.getByRole('button', { name: 'Open menu' }).waitFor({ timeout: 10_000 })
    worker.secondWindow = page
  } catch {
    // The network may be cut before the device has its offline copy.
    await page.close()
  }
}

/** Only who has done something since: on a slow machine he would be interrupted more often than he can come back. */
function interrupt(worker: Worker, leave: () => Promise<unknown>): void {
  if (worker.answersSinceBack < 3) return
  // Adding answers to minus infinity never reaches 3, so the worker cannot be interrupted again
  // until he is back and the count starts at 0.
  worker.answersSinceBack = Number.NEGATIVE_INFINITY
  // Only queues the interruption and returns at once. `isBack` is the promise of the last one in
  // the queue.
  worker.isBack = worker.isBack.then(async () => {
    await comeBack(worker, leave)
    worker.answersSinceBack = 0
  })
}

/**
 * Leaves, then opens the app again and again until its menu shows. Failures are swallowed because
 * the network or the server may be down at that moment, so only the time limit of the test ends
 * the loop. `menu` is a function so that it reads `device.page` anew after a restart.
 */
async function comeBack({ device }: Worker, leave: () => Promise<unknown>): Promise<void> {
  await leave().catch(() => {})
  const menu = () => device.page.getByRole('button', { name: 'Open menu' })
  while (!(await menu().isVisible())) {
    await device.page.goto('/app/').catch(() => {})
    await menu()
      .waitFor({ timeout: 5_000 })
      .catch(() => {})
  }
}

/** With a network: vouchers are made by the server, and every till has to know where its cash is booked. */
async function prepareBooks(workers: Worker[], { books }: Truth): Promise<void> {
  // The first device makes the vouchers for all, and the books start each of them as unsold with
  // nothing spent.
  for (const code of (await workers[0]?.use<string[]>('makeVouchers', 5, VOUCHER_VALUE)) ?? [])
    books.vouchers.set(code, { isSold: false, spent: 0 })
  for (const worker of workers) {
    await expect.poll(() => worker.use<boolean>('linkMethods'), { timeout: 60_000 }).toBe(true)
    await worker.use('refreshVouchers')
  }
}

for (const database of ['own', 'shared'] as const)
  test(`devices, networks and servers that fail at any moment lose no sale and agree in the end (${database} database)`, async () => {
    console.log(`RANDOM_SEED=${SEED} (${database} database)`)
    const servers = await startOwnServers(database)
    // One clock is 5 hours ahead and one is 3 hours behind. The devices are dealt out to the
    // servers in turn: with two servers they would get 0, 1, 0, 1.
    const devices = await Promise.all(
      [0, 5 * HOUR, -3 * HOUR, 0].map((clockAheadInMs, index) =>
        Device.start('till', {
          port: servers.ports[index % servers.ports.length],
          clockAheadInMs,
          // One beside two others in its branch, and the one that changes its branch.
          hasNoStream: index >= 2,
        }),
      ),
    )
    try {
      const [office, second, third, farAway] = devices as [Device, Device, Device, Device]
      const shop = await openShop(office)
      await addBranch(office, 'Galle')
      await Promise.all(
        [second, third, farAway].map(async device => {
          await signIn(device, shop)
          await expect(
            device.page.getByRole('banner').getByRole('button', { name: shop.branch }),
          ).toBeVisible({
            timeout: 60_000,
          })
        }),
      )
      await goToBranch(farAway, shop.branch, 'Galle')
      await farAway.page.reload()

      // One `Truth` for everybody, but a seed for each: the workers take SEED + 0 to 4, the faults
      // + 100 and 101, the online orders + 200 and 201, the owner + 300. Two with the same seed
      // would draw the same numbers.
      const truth = new Truth()
      const workers = devices.map(
        (device, index) =>
          new Worker(device, device === farAway ? 'Galle' : shop.branch, truth, SEED + index),
      )
      const [owner] = await Promise.all([
        Traveller.start(shop, [shop.branch, 'Galle'], servers.ports[0] ?? 0, truth, SEED + 300),
        prepareBooks(workers, truth),
      ])
      // Among the devices, so that it is ended with them, but not among the workers, so `disturb`
      // leaves it alone.
      devices.push(owner.worker.device)
      for (const { device } of workers) device.network.repeatWrites()
      for (const worker of workers) await worker.addProduct()
      const online = await OnlineTrade.open(
        await OtherDevice.signIn(shop, `${servers.ports[0]}`),
        shop.branch,
        truth,
      )
      // One round in which each till does half of its steps, 50 of 100, while the rest goes on
      // around it. `turn` moves the seeds on, so the second round has other faults than the first.
      const workDisturbed = async (turn: number) => {
        let isOver = false
        const disturbing = Promise.all([
          disturb(workers, servers, SEED + 100 + turn, () => isOver),
          owner.travel(() => isOver),
          online.run(randomFrom(SEED + 200 + turn), () => isOver),
        ])
        try {
          await Promise.all(workers.map(worker => worker.work(Math.ceil(STEPS / 2))))
        } finally {
          // Also when a worker fails: the loops look at nothing else and would go on for ever.
          // They are awaited so that no fault reaches the checks.
          isOver = true
          await disturbing
        }
      }
      await workDisturbed(0)
      // It downloads what the others have done, and is disturbed while it still does.
      const late = await Device.start('till', { port: servers.ports[0] })
      devices.push(late)
      await signIn(late, shop)
      await expect(late.page.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible({
        timeout: 60_000,
      })
      workers.push(new Worker(late, shop.branch, truth, SEED + workers.length))
      await workDisturbed(1)
      for (const { device } of workers) device.network.repeatWrites(false)
      console.log(
        `${truth.bills.size} bills of ${truth.products.size} products, ${truth.returns.size} returns, ${truth.books.bills.size} bills on credit or with vouchers and tokens, ${online.bills.size} online orders`,
      )
      await expectAgreement(workers, servers, truth, online, owner)
    } finally {
      await Promise.all(devices.map(device => device.end()))
      await servers.stop()
    }
  })

/**
 * The order matters. First every device has to have sent its changes, then the rows are read once,
 * then they are compared with `truth`, and last each device is given time to arrive at the same
 * rows.
 */
async function expectAgreement(
  workers: Worker[],
  servers: OwnServers,
  truth: Truth,
  online: OnlineTrade,
  owner: Traveller,
) {
  const patience = { timeout: 60_000 }
  for (const worker of [...workers, owner.worker])
    await expect.poll(() => worker.use('unsent'), patience).toEqual([])

  const rows = await servers.query<StoredRow>(
    `select kind, id::int, local_id, business_id::int, branch_id::int, data, fingerprint from records where deleted_at is null order by id`,
  )
  const data = (kind: string) => rows.filter(row => row.kind === kind)
  // The lines of a sale name a product by its server id, while `truth` knows it by its `local_id`.
  // This map leads from one to the other.
  const products = new Map(data('products').map(row => [row.id, row]))
  // Every sale is there once, with the lines that it got last.
  const { books } = truth
  const branches = new Map(data('branches').map(row => [row.data.branch_name, row]))
  const isOrdered = (sale: StoredRow) => sale.local_id.startsWith('shop-order-')
  expect(
    data('sales')
      .filter(isOrdered)
      .map(sale => sale.data.notes),
  ).toEqual([...online.bills])
  // A refund has a receipt among the sales too. Those are left to `expectReturnsBooked`.
  const bills = data('sales').filter(sale => !sale.data.refund_id && !isOrdered(sale))
  const there = new Set(bills.map(sale => sale.local_id))
  const lost = [...truth.bills.keys(), ...books.bills].filter(id => !there.has(id))
  // Says more than the comparison below would: it also finds deleted records, and records that
  // name the lost bill as their `local_sale_id`.
  if (lost.length > 0) {
    const known = `select * from records where local_id = any($1) or data->>'local_sale_id' = any($1)`
    console.log('Not among the bills:', lost, JSON.stringify(await servers.query(known, [lost])))
  }
  // Sorted lists and not sets, so that a bill stored twice fails as well.
  expect(bills.map(sale => sale.local_id).sort()).toEqual([...truth.bills.keys(), ...books.bills].sort())
  for (const sale of bills.filter(({ local_id }) => !books.bills.has(local_id))) {
    const lines = data('sale_items').filter(({ data }) => data.sale_id === sale.id)
    const sold = Object.fromEntries(
      lines.map(({ data }) => [products.get(Number(data.product_id))?.local_id, data.quantity]),
    )
    const bill = truth.bills.get(sale.local_id)
    expect(sale.branch_id, `branch of ${sale.local_id}`).toBe(branches.get(bill?.branch)?.id)
    // When a bill was edited, any one of its edits may have come last, so each is accepted. A bill
    // without edits must have its first lines.
    expect([...(bill?.edits?.values() ?? [bill?.lines])], `lines of ${sale.local_id}`).toContainEqual(sold)
    // Tells `truth` which lines the bill ended with, before its stocks are compared below.
    truth.settle(sale.local_id, sold)
    // Two lines of the same product fall together under one key in `sold`, so a doubled line shows
    // only in this count.
    expect(lines).toHaveLength(Object.keys(sold).length)
  }
  expectReturnsBooked(data, truth)
  const held = data('held_bills').map(row => row.data.notes)
  expect(held.sort()).toEqual([...truth.held.keys()].sort())
  const stocks = Object.fromEntries([...products.values()].map(row => [row.local_id, row.data.stock]))
  expect(stocks).toEqual(Object.fromEntries([...truth.products].map(([id, { stock }]) => [id, stock])))
  for (const { local_id, data } of products.values()) {
    const prices = [...(truth.products.get(local_id)?.prices.values() ?? [])]
    // Any price that was set may have won. A product whose price was never changed still costs
    // 100.
    expect(prices.length > 0 ? prices : [100], `price of ${local_id}`).toContain(data.selling_price)
  }

  const vouchers = await servers.query<{ code: string; balance: number }>(
    'select code, balance::float from gift_vouchers',
  )
  expect(Object.fromEntries(vouchers.map(one => [one.code, one.balance]))).toEqual(voucherBalances(books))

  for (const [index, worker] of [...workers, owner.worker].entries()) {
    const branch = branches.get(worker.branch)
    const ofBusiness = rows.filter(row => row.business_id === branch?.business_id)
    // Rows without a branch belong to the whole business, so a till holds them beside those of its
    // own branch.
    const own = ofBusiness.filter(row => [null, branch?.id].includes(row.branch_id))
    const lines = () =>
      worker.use<Record<string, string[]>>('lines').then(tables => Object.values(tables).flat().sort())
    // The fingerprints are compared as one sorted list, since neither the table nor the order
    // matters. Rows without one are left out.
    const wanted = own.flatMap(row => (row.fingerprint ? [String(row.fingerprint)] : [])).sort()
    await expect.poll(lines, { ...patience, message: `records of device ${index}` }).toEqual(wanted)
    // His other branches still hold lines that get their ids there, and his other business has no dues and drawers.
    if (worker === owner.worker) continue
    expect(await worker.use('strays'), `device ${index}`).toEqual([])
    const figures = expectBooksKept(books, ofBusiness, { name: worker.branch, id: branch?.id })
    // The device is asked for the same customers and vouchers that the books know, so both sides
    // have the same keys.
    const shown = () => worker.use('figures', Object.keys(figures.dues), [...books.vouchers.keys()])
    await expect.poll(shown, { ...patience, message: `figures of device ${index}` }).toEqual(figures)
  }
}

/** Each return is there once and for what its goods cost, and each refund has one receipt that says the same. */
function expectReturnsBooked(data: (kind: string) => StoredRow[], truth: Truth) {
  // Writes each return as its id and amount, such as "id 300". In sorted lists a missing return, a
  // doubled one and a wrong amount all show as a difference.
  const amounts = (wanted: string) =>
    [...truth.returns].flatMap(([id, { way, amount }]) => (way === wanted ? `${id} ${amount}` : [])).sort()
  const stored = (kind: string) => data(kind).map(row => `${row.local_id} ${row.data.amount}`)
  // A receipt has a negative total: -300 stands for a refund of 300.
  const receipts = data('sales').flatMap(({ data }) =>
    data.refund_id ? `${data.refund_id} ${-Number(data.total_amount)}` : [],
  )
  // The `local_id` of a line begins with the 36 characters of its refund's id. A refund with two
  // lines would appear twice and fail.
  const lines = data('refund_items').map(
    ({ local_id, data }) => `${local_id.slice(0, 36)} ${data.line_total}`,
  )
  for (const booked of [stored('refunds'), receipts, lines]) expect(booked.sort()).toEqual(amounts('refund'))
  expect(stored('exchange_tokens').sort()).toEqual(amounts('exchange'))
}
