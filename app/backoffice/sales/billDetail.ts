// For screens that show a stored bill in a way of their own.
export { computeBillDisplayTotals, parseOriginalBillSnapshot, type ShownBill } from './detail/billTotals'
export { useBillDetail } from './detail/useBillDetail'
