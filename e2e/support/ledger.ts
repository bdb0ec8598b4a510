/** How much of each product, or how much by each way to pay, called as the reports call it. */
type Amounts = Record<string, number>

/** What changes hands at a till. */
interface Trade {
  goods: Amounts
  costs: Amounts
  paid: Amounts
  tax?: number
  customer?: string
}

interface Bill extends Trade {
  prices: Amounts
  linesTotal: number
  total: number
  off: number
  tax: number
  /** Goods that are still with the customer. */
  left: Amounts
  periods: string[]
}

const sum = (amounts: Amounts) => Object.values(amounts).reduce((total, one) => total + one, 0)
const map = (amounts: Amounts, change: (amount: number, name: string) => number): Amounts =>
  Object.fromEntries(Object.entries(amounts).map(([name, amount]) => [name, change(amount, name)]))

/**
 * A shop's books as somebody keeps them with a pencil: each event is added to the figures that it touches, and a figure
 * has the same name here and in `figures` of `inPage/month.ts`. None of it comes from the code under test.
 */
export class Ledger {
  readonly figures: Amounts = {}
  /** What the present belongs to, such as "2 December" and "December". */
  periods: string[] = []
  private readonly bills = new Map<string, Bill>()
  /** What each drawer's till took by card. */
  private readonly cards: Amounts = {}

  constructor(
    private readonly prices: Amounts,
    /** What the bank keeps of a card payment. */
    private readonly commission: number,
  ) {}

  read = (name: string) => this.figures[name] ?? 0

  add(amounts: Amounts): void {
    for (const [name, amount] of Object.entries(amounts))
      this.figures[name] = Math.round((this.read(name) + amount) * 100) / 100
  }

  private addToPeriods(amounts: Amounts, periods = this.periods): void {
    for (const period of periods)
      this.add(
        Object.fromEntries(Object.entries(amounts).map(([name, amount]) => [`${name} of ${period}`, amount])),
      )
  }

  receive(product: string, quantity: number, unitCost: number): void {
    const [stock, cost] = [this.read(`stock of ${product}`), this.read(`cost of ${product}`)]
    const average = (stock * cost + quantity * unitCost) / (stock + quantity)
    this.add({ [`stock of ${product}`]: quantity, [`cost of ${product}`]: average - cost })
  }

  /** Goods that are handed in for others count less than 0. */
  sell(
    number: string,
    drawer: string,
    goods: Amounts,
    paid: Amounts,
    { off = 0, charge = 0, tax = 0, customer = '' } = {},
  ): void {
    const prices = map(goods, (_, product) => this.prices[product] ?? 0)
    const linesTotal = sum(map(goods, (count, product) => count * (prices[product] ?? 0))) + charge
    const total = linesTotal - off + tax
    if (Math.abs(sum(paid) - total) > 0.001) throw new Error(`${sum(paid)} were paid for ${total}`)
    const trade = { goods, costs: this.costsOf(goods), paid, tax, customer }
    const { periods } = this
    this.bills.set(number, { ...trade, prices, linesTotal, total, off, left: { ...goods, charge }, periods })
    this.trade(1, drawer, trade)
    this.addToPeriods({ bills: 1, tax, discounts: off, 'sold by cashiers': total, ...this.worthOf(goods) })
  }

  /** What customers took along of each product. */
  private worthOf = (goods: Amounts): Amounts =>
    Object.fromEntries(
      Object.entries(goods).map(([product, count]) => [
        `${product} sold`,
        Math.max(0, count) * (this.prices[product] ?? 0),
      ]),
    )

  private costsOf = (goods: Amounts) => map(goods, (_, product) => this.read(`cost of ${product}`))

  /** A bill gets more goods later. They count for its own day, and for the drawer that takes the money. */
  extend(day: string[], drawer: string, goods: Amounts, paid: Amounts): void {
    const today = this.periods
    this.periods = day
    this.trade(1, drawer, { goods, costs: this.costsOf(goods), paid })
    this.addToPeriods({ 'sold by cashiers': sum(paid), ...this.worthOf(goods) })
    this.periods = today
  }

  /** Each way to pay gets back its share of what was really paid. A bill of which nothing is left counts no more. */
  refund(number: string, drawer: string, goods: Amounts): void {
    const bill = this.bills.get(number)
    if (!bill) throw new Error(`There is no bill ${number}.`)
    const share = sum(map(goods, (count, product) => count * (bill.prices[product] ?? 0))) / bill.linesTotal
    const paid = map(bill.paid, amount => amount * share)
    this.trade(-1, drawer, { ...bill, goods, paid, tax: bill.tax * share })
    this.addToPeriods({ refunds: bill.total * share })
    bill.left = map(bill.left, (count, product) => count - (goods[product] ?? 0))
    const isBack = (product: string) => product in goods && bill.left[product] === 0
    const back = Object.fromEntries(Object.entries(bill.goods).filter(([product]) => isBack(product)))
    this.addToPeriods(
      map(this.worthOf(back), worth => -worth),
      bill.periods,
    )
    if (sum(bill.left) === 0)
      this.addToPeriods({ bills: -1, tax: -bill.tax, discounts: -bill.off }, bill.periods)
  }

  private trade(sign: 1 | -1, drawer: string, { goods, costs, paid, tax = 0, customer }: Trade): void {
    const sales = sum(paid)
    const cost = sum(map(goods, (count, product) => count * (costs[product] ?? 0)))
    const profit = sales - tax - cost
    for (const [product, count] of Object.entries(goods))
      if (sign * count > 0) this.add({ [`stock of ${product}`]: -count })
      else this.receive(product, Math.abs(count), costs[product] ?? 0)
    this.addToPeriods(
      map({ sales, cost, 'gross profit': profit, 'net profit': profit, ...paid }, amount => sign * amount),
    )
    const { Cash = 0, Card = 0, Credit = 0 } = paid
    this.add({ [drawer]: sign * Cash })
    this.cards[drawer] = (this.cards[drawer] ?? 0) + sign * Card
    if (customer) this.add({ [`due of ${customer}`]: sign * Credit })
  }

  /** It is earned when it is spent. */
  sellVoucher(code: string, drawer: string, value: number): void {
    this.add({ [`voucher ${code}`]: value, [drawer]: value })
    this.addToPeriods({ sales: value, 'sold by cashiers': value, cost: value, Cash: value, bills: 1 })
  }

  spend(drawer: string, amount: number): void {
    this.add({ [drawer]: -amount })
    this.addToPeriods({ expenses: amount, 'net profit': -amount })
  }

  /** Gives what is counted. All above the float goes to the accounts. */
  close(drawer: string, float: number, over = 0): number {
    const [counted, cards] = [this.read(drawer) + over, this.cards[drawer] ?? 0]
    this.add({ [`counted in ${drawer}`]: counted, 'account Cash': counted - float })
    this.add({ 'account Bank': cards - Math.round(cards * this.commission * 100) / 100 })
    return counted
  }
}
