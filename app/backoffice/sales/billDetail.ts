// For screens that show a stored bill in a way of their own.
export { formatBillPaymentText, parseOriginalBillSnapshot, type ShownBill } from './detail/billTotals'
export { useBillDetail } from './detail/useBillDetail'
