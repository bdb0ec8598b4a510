import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import { Books, type MoneyService } from './books'
import type { Device } from './device'
import { useService } from './till'

type Service =
  | 'hasProducts'
  | 'addProduct'
  | 'sell'
  | 'canEdit'
  | 'editBill'
  | 'emptyEdit'
  | 'hold'
  | 'retrieve'
  | 'moveStock'
  | 'setPrice'
  | 'takeBack'
  | 'unsent'
  | 'lines'
  | 'strays'
  | 'branch'
  | MoneyService
type Lines = Record<string, number>

/** Random numbers from 0 to 1 that are the same for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

/** What staff did, kept outside of the system under test. Products and bills go by their local ids. */
export class Truth {
  readonly products = new Map<string, { branch: string; stock: number; prices: Map<Worker, number> }>()
  /** With the lines as sold, and each editor's last ones: those stand that reach the server last. */
  readonly bills = new Map<string, { branch: string; lines: Lines; edits?: Map<Worker, Lines> }>()
  /** The held bills that nobody has taken back, by their notes. */
  readonly held = new Map<string, { branch: string; lines: Lines }>()
  /** Refunds and exchanges by their local ids. A bill that goods came back from is edited no more. */
  readonly returns = new Map<string, { way: 'refund' | 'exchange'; amount: number }>()
  readonly returnedBills = new Set<string>()
  readonly books = new Books()

  /** The stock follows the lines that a bill has in the end. */
  settle(id: string, standing: Lines): void {
    const sold = this.bills.get(id)?.lines ?? {}
    for (const [name, product] of this.products) product.stock += (sold[name] ?? 0) - (standing[name] ?? 0)
  }
}

const TRADE = { file: 'e2e/inPage/trade.ts', name: 'tradeServices' }

/** Somebody at a device who sells, receives goods and corrects, whatever happens to the device meanwhile. */
export class Worker {
  /** Resolves when the device can be used again. */
  isBack: Promise<unknown> = Promise.resolve()
  /** While it is open, the work goes on in either window, and it may close in the middle of a step. */
  secondWindow: Page | null = null
  answersSinceBack = 0
  private readonly random: () => number

  constructor(
    readonly device: Device,
    public branch: string,
    private readonly truth: Truth,
    seed: number,
  ) {
    this.random = randomFrom(seed)
  }

  /** Done once and for all when it resolves: a step whose end was not seen is taken again. */
  async use<Result = void>(name: Service, ...given: unknown[]): Promise<Result> {
    for (;;) {
      await this.isBack
      try {
        const isInSecond = this.secondWindow?.isClosed() === false && Math.random() < 0.5
        const page = (isInSecond && this.secondWindow) || this.device.page
        const answer = await useService<Result>(page, TRADE, name, ...given)
        this.answersSinceBack++
        return answer
      } catch (error) {
        if (!/closed|crashed|destroyed|navigat/i.test(String(error))) throw error
        await new Promise(resolve => setTimeout(resolve, 50))
      }
    }
  }

  async work(steps: number): Promise<void> {
    for (let step = 0; step < steps; step++) {
      if (step % 2) await this.truth.books.step(this, this.random())
      const chance = this.random()
      if (chance < 0.08) await this.addProduct()
      else if (chance < 0.48) await this.sell()
      else if (chance < 0.55) await this.hold()
      else if (chance < 0.6) await this.retrieve()
      else if (chance < 0.69) await this.editBill()
      else if (chance < 0.72) await this.emptyEdit()
      else if (chance < 0.78) await this.moveStock()
      else if (chance < 0.95) await this.takeBack()
      else await this.setPrice()
    }
  }

  async addProduct(): Promise<void> {
    const id = randomUUID()
    const stock = 5_000 + this.upTo(50)
    await this.use('addProduct', id, stock)
    this.truth.products.set(id, { branch: this.branch, stock, prices: new Map() })
  }

  private async hold(): Promise<void> {
    const lines = await this.pickLines()
    if (!lines) return
    const notes = randomUUID()
    await this.use('hold', notes, lines)
    this.truth.held.set(notes, { branch: this.branch, lines })
  }

  /** A bill that any device of the branch has put aside is sold here. */
  private async retrieve(): Promise<void> {
    const [notes, bill] =
      this.pick([...this.truth.held].filter(([, { branch }]) => branch === this.branch)) ?? []
    if (!notes || !bill || !(await this.use<boolean>('hasProducts', Object.keys(bill.lines)))) return
    if (!(await this.use<boolean>('retrieve', notes))) return
    this.truth.held.delete(notes)
    await this.sell(bill.lines)
  }

  async sell(held?: Lines): Promise<void> {
    const lines = held ?? (await this.pickLines())
    if (!lines) return
    const id = randomUUID()
    await this.use('sell', id, lines)
    this.truth.bills.set(id, { branch: this.branch, lines })
    for (const [product, quantity] of Object.entries(lines)) this.move(product, -quantity)
  }

  /** A bill of any device of the branch gets new lines, and the goods go back or out. */
  private async editBill(): Promise<void> {
    const bills = [...this.truth.bills].filter(([, { branch }]) => branch === this.branch)
    const [id, bill] = this.pick(bills) ?? []
    const lines = await this.pickLines()
    if (!id || !bill || !lines || !(await this.use<boolean>('canEdit', id))) return
    if (this.truth.returnedBills.has(id)) return
    bill.edits = (bill.edits ?? new Map()).set(this, lines)
    await this.use('editBill', randomUUID(), id, lines)
  }

  /** A bill is recalled and given up; the next customer's goods are a sale of their own. */
  private async emptyEdit(): Promise<void> {
    const [id] = this.pick([...this.truth.bills].filter(([, { branch }]) => branch === this.branch)) ?? []
    if (id && (await this.use<boolean>('emptyEdit', id))) await this.sell()
  }

  private async moveStock(): Promise<void> {
    const product = await this.pickProduct()
    const change = this.upTo(20) - 8
    if (!product || change === 0) return
    await this.use('moveStock', randomUUID(), product, change)
    this.move(product, change)
  }

  /** Several tills may take the same goods back while they cannot hear each other: then both count. */
  private async takeBack(): Promise<void> {
    const bills = [...this.truth.bills].filter(([, { branch, edits }]) => branch === this.branch && !edits)
    const [billId, bill] = this.pick(bills) ?? []
    const [product, sold = 0] = this.pick(Object.entries(bill?.lines ?? {})) ?? []
    if (!billId || !product) return
    this.truth.returnedBills.add(billId)
    const [id, quantity] = [randomUUID(), this.upTo(sold)]
    const way = this.random() < 0.6 ? 'refund' : 'exchange'
    const amount = await this.use<number | null>('takeBack', id, way, billId, product, quantity)
    if (amount === null) return
    this.truth.returns.set(id, { way, amount: 100 * quantity })
    if (way === 'exchange') this.truth.books.openTokens.set(id, this)
    this.move(product, quantity)
  }

  private async setPrice(): Promise<void> {
    const product = await this.pickProduct()
    const price = 50 + this.upTo(200)
    if (!product) return
    await this.use('setPrice', product, price)
    this.truth.products.get(product)?.prices.set(this, price)
  }

  private move(id: string, change: number): void {
    const product = this.truth.products.get(id)
    if (product) product.stock += change
  }

  private async pickLines(): Promise<Lines | null> {
    const products = await Promise.all([this.pickProduct(), this.pickProduct(), this.pickProduct()])
    const known = products.filter(product => product !== null).slice(0, this.upTo(3))
    return known.length > 0 ? Object.fromEntries(known.map(product => [product, this.upTo(4)])) : null
  }

  /** One that this device has heard of. */
  private async pickProduct(): Promise<string | null> {
    const ids = [...this.truth.products].flatMap(([id, { branch }]) => (branch === this.branch ? id : []))
    const id = this.pick(ids)
    return id && (await this.use<boolean>('hasProducts', [id])) ? id : null
  }

  upTo = (most: number) => 1 + Math.floor(this.random() * most)
  pick = <T>(from: readonly T[]): T | undefined => from[Math.floor(this.random() * from.length)]
}
