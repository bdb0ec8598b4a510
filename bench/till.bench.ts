/*
 * Measures the till's work with 20,000 products: building the index, a search without a hit, and a
 * series of scans into a long bill. The products are stored and the catalogue started once for
 * all, and the measuring begins only when the catalogue knows the last product. The scans change a
 * shared till store, which every round puts back to the same 200 lines.
 */
import { beforeAll, test, vi } from 'vitest'
import { shop, signIn } from '../app/auth/testing'
import { getCachedProducts } from '../app/data/products/productCache'
import { productRow, storeProducts } from '../app/data/products/testing'
import { putOnTop } from '../app/till/cart/bill'
import { productLine } from '../app/till/cart/newLines'
import { addToCart, resetBill } from '../app/till/cart/operations'
import { catalogue } from '../app/till/catalogue/catalogue'
import { buildIndex } from '../app/till/catalogue/productIndex'
import { changeBill, createTillStore } from '../app/till/screen/tillStore'
import { compare } from './compare'

const PRODUCTS = 20_000
const LINES = 200
const SCANS = 30

beforeAll(async () => {
  signIn()
  const ids = Array.from({ length: PRODUCTS }, (_, index) => index + 1)
  await storeProducts(...ids.map(id => productRow(id, { variant_name: '400 g' })))
  catalogue.start(shop)
  // `waitFor` tries again only when its callback fails, so a product not yet there is turned into
  // a rejection; a plain undefined would end the waiting at once.
  await vi.waitFor(() => catalogue.byId(PRODUCTS) ?? Promise.reject(), { timeout: 60_000 })
}, 120_000)

test('the bill and its products', async () => {
  const products = await getCachedProducts()
  await compare(
    `The index of ${PRODUCTS} products, against two bare maps`,
    {
      ours: () => buildIndex(products, () => true),
      bare: async () => [
        new Map(products.map(product => [product.id, product])),
        new Map(products.map(product => [product.barcode, product])),
      ],
    },
    20,
  )
  await compare(
    `A search among ${PRODUCTS} products that finds nothing, against a plain scan of their names`,
    {
      // The round is part of the text, so no round repeats the search of an earlier one.
      ours: async round => catalogue.search(`none ${round}`),
      bare: async round => products.filter(({ product_name }) => product_name?.includes(`none ${round}`)),
    },
    50,
  )

  const till = createTillStore({ id: 7, ...shop })
  // The bill takes the last 200 products and the scans below take the first 30, so no scan meets a
  // product that already has a line.
  const fill = () => {
    resetBill(till)
    for (const product of products.slice(-LINES))
      changeBill(till, bill => putOnTop(bill, productLine(product, null)))
  }
  fill()
  const { lines } = till.getState().bill
  const codes = products.slice(0, SCANS).map(({ barcode }) => barcode ?? '')
  await compare(
    `${SCANS} scans into a bill of ${LINES} lines, against a look-up and a copy of the list`,
    {
      ours: async () => {
        for (const code of codes) {
          const [product] = (await catalogue.resolveExactProductMatches(code)).matches
          if (product) addToCart(till, product, { keepSearch: true, force: true })
        }
        // A code without a match is passed over silently above; the count of 230 lines shows that
        // all 30 scans really arrived.
        if (till.getState().bill.lines.length !== LINES + SCANS) throw new Error('A scan was lost.')
        // Puts back the array taken before the first round, which holds only as long as adding to
        // the cart leaves that array itself unchanged. Without this the bill would grow from round
        // to round.
        till.setState(({ bill }) => ({ bill: { ...bill, lines }, marks: {} }))
      },
      bare: async () => {
        // Copies the whole list for every scan, newest first, so it grows from 200 to 230 entries
        // in a round.
        let list: readonly unknown[] = lines
        for (const code of codes) list = [catalogue.byCode(code).matches[0], ...list]
        return list
      },
    },
    50,
  )
})
