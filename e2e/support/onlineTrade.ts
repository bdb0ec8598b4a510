import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { openOnlineShop } from './onlineShop'
import type { OtherDevice } from './otherDevice'
import type { Truth } from './trade'

const PRODUCT = 'shown-0'
const STOCK = 5_000

/** Shoppers order a product that the tills sell too, and the owner confirms or cancels, whatever the server suffers. */
export class OnlineTrade {
  /** The bills that stand, by their notes. */
  readonly bills = new Set<string>()

  private constructor(
    private readonly office: OtherDevice,
    private readonly truth: Truth,
    private readonly slug: string,
    private readonly productId: number,
  ) {}

  static async open(office: OtherDevice, branch: string, truth: Truth): Promise<OnlineTrade> {
    const soap = { product_name: 'Soap', selling_price: 100, initial_stock: STOCK }
    const { slug, ids } = await openOnlineShop(office, [soap])
    truth.products.set(PRODUCT, { branch, stock: STOCK, prices: new Map() })
    return new OnlineTrade(office, truth, slug, ids[0] ?? 0)
  }

  async run(random: () => number, isOver: () => boolean): Promise<void> {
    while (!isOver()) {
      const quantity = 1 + Math.floor(random() * 4)
      const number = await this.order(quantity)
      await this.move(number, 'confirmed')
      if (random() < 0.3) await this.move(number, 'cancelled')
      else this.sold(number, quantity)
      // The server takes ten orders a minute from one address.
      for (let seconds = 0; seconds < 12 && !isOver(); seconds++) await sleep(1_000)
    }
  }

  private order(quantity: number): Promise<number> {
    const order_key = randomUUID()
    return twice(async () => {
      // A till may change the price at any moment.
      const { products } = await this.office.askShop(`${this.slug}/products`)
      const { order_number } = await this.office.askShop(`${this.slug}/orders`, {
        ...{
          order_key,
          customer_name: 'Nimal',
          customer_phone: '0771234567',
          customer_address: 'Lake Road 5',
        },
        ...{ delivery_option_id: 'courier', delivery_charge: 300, packing_charge: 50 },
        payment_method: 'Bank Transfer',
        items: [{ product_id: this.productId, unit_price: products[0].price, quantity }],
      })
      return order_number
    })
  }

  private move(number: number, status: string): Promise<unknown> {
    return twice(async () => {
      const orders: { id: number; order_number: number }[] = await this.office.manageShop('orders')
      const order = orders.find(one => one.order_number === number)
      return this.office.manageShop(`orders/${order?.id}/status`, { status })
    })
  }

  private sold(number: number, quantity: number): void {
    this.bills.add(`Online order #${number}`)
    const product = this.truth.products.get(PRODUCT)
    if (product) product.stock -= quantity
  }
}

/** Until it has been answered, and then once more, as if that answer had been lost. */
async function twice<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const giveUpAt = Date.now() + 120_000
  for (let answers = 0; ; )
    try {
      const answer = await ask()
      if (++answers === 2) return answer
    } catch (error) {
      if (Date.now() > giveUpAt) throw error
      await sleep(2_000)
    }
}
