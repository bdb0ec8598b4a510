import { setTillPrinting } from '../till/payment/printing'

// The code that draws receipts is fetched while goods are being scanned, not when the application starts.
const loadPrinting = () => import('../printing/dispatch/printBillReceipt')
const loadDrawer = () => import('../printing/dispatch/sendCashOpen')

setTillPrinting({
  printReceipt: async (sale, { isNew }) => (await loadPrinting()).printBillReceipt(sale, { isNew }),
  openDrawer: async () => (await loadDrawer()).sendCashOpen(),
  prepare: () => {
    void loadDrawer().catch(() => {})
    void loadPrinting().then(
      ({ warmUpPrinting }) => warmUpPrinting(),
      () => {},
    )
  },
})
