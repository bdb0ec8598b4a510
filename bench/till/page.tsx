/*
 * Builds a complete till in the browser from nothing but the query of the address: an owner,
 * products, a started bill and, if wanted, an open register. The owner and the source of the scope
 * are set before anything is stored. The top-level awaits then hold back the rendering, so the
 * page mounts only after products, register and draft have been written. The same query gives the
 * same goods and lines each time.
 */
import { createRoot } from 'react-dom/client'
import { authService } from '../../app/auth/authService'
import { getCurrentUserContext } from '../../app/auth/scope'
import type { SessionUser } from '../../app/auth/types'
import { savePosDraft } from '../../app/data/cartDraft'
import { openRegister } from '../../app/data/registers/openRegister'
import { applyDevicePerfClasses } from '../../app/foundation/performance'
import { lsUnderscore } from '../../app/foundation/slot'
import { bulkUpsert } from '../../app/storage/database/bulk'
import { makePk } from '../../app/storage/database/schema'
import { setScopeSource } from '../../app/storage/database/scope'
import { PosPage } from '../../app/till/screen/PosPage'

// The till as an owner has it before him, with as many products and lines as the address asks for.

const query = new URLSearchParams(location.search)
/**
 * A missing name counts as 0. Text that is no number gives NaN, which both `Array.from` and
 * `slice` below treat as 0, so the list is just empty.
 */
const count = (name: string) => Number(query.get(name) ?? 0)
document.documentElement.dataset.theme = query.get('theme') ?? 'dark'

const user: SessionUser = {
  id: 7,
  username: 'owner',
  email: 'owner@example.lk',
  business_id: 1,
  branch_id: 2,
  role: 'owner',
  is_owner: true,
}
// Replaces the method on the shared service, so whoever asks that service gets this owner without
// a sign-in.
authService.getUser = async () => user
setScopeSource(getCurrentUserContext)
localStorage.setItem(lsUnderscore('device_perf_mode'), query.has('weak') ? 'low' : 'high')
applyDevicePerfClasses()

const NAMES = ['Samba rice 5 kg', 'Coconut oil 1 L', 'USB cable - Type C, 1 m', 'Ceylon tea 400 g', 'Soap']
const longName =
  'Family pack of assorted cream biscuits with chocolate, vanilla and strawberry filling, 12 × 400 g'
const shop = { business_id: 1, branch_id: 2 }
const times = { created_at: '2026-01-02T03:04:05.678Z', updated_at: '2026-01-02T03:04:05.678Z' }

/**
 * Everything follows from the index, without chance. Index 1 gives id 2, barcode 4790000000002,
 * item code 1002, price 187 and stock 8. Stock runs from 1 to 60, and every fourth product, from
 * index 2 on, may not be sold once it is out of stock.
 */
function product(index: number) {
  const id = index + 1
  // Only the presence of the name counts, so `large=0` switches it on too. It gives every third
  // product the long name and lifts all prices above a million.
  const isLarge = query.has('large')
  return {
    pk: makePk('product', id),
    table: 'products',
    server_id: id,
    id,
    ...shop,
    ...times,
    product_name: isLarge && index % 3 === 0 ? longName : `${NAMES[index % NAMES.length]} ${id}`,
    barcode: `479${String(id).padStart(10, '0')}`,
    item_code: String(1000 + id),
    selling_price: isLarge ? 1_250_000.5 + index : 150 + ((index * 37) % 1900),
    average_cost: 100,
    stock: 1 + ((index * 7) % 60),
    allow_sale_out_of_stock: index % 4 !== 2,
  }
}

const products = Array.from({ length: count('products') }, (_, index) => product(index))
await bulkUpsert('products', products, { initialImport: true })

/**
 * No more lines than there are products, whatever the address asks for. Index 1 has quantity 2 and
 * discount 50, so at a price of 187 its total is 2 × 187 − 50 = 324.
 */
const lines = products.slice(0, count('lines')).map((sold, index) => {
  const quantity = 1 + (index % 3)
  const discount = index % 5 === 1 ? 50 : 0
  return {
    ...shop,
    cart_item_id: `line-${index}`,
    product_id: String(sold.id),
    product_name: sold.product_name,
    item_code: sold.item_code,
    barcode: sold.barcode,
    quantity,
    unit_price: sold.selling_price,
    discount_amount: discount,
    line_total: quantity * sold.selling_price - discount,
    cost_price: sold.average_cost,
    ...(index === 2 && { warranty: '6 months warranty' }),
  }
})
if (!query.has('closed')) await openRegister({ openingCash: 5000 })
// The discount on the whole bill comes on top of those of the lines, and only from two lines on.
savePosDraft(user, { cart: lines, discountAmount: lines.length > 1 ? 100 : 0 })

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')
createRoot(root).render(<PosPage user={user} onBack={() => {}} />)
