import { maskVoucherCodes } from '../../../common/vouchers/codePattern'
import { isPermitted } from '../../auth/rights'

/** For a bill that is shown or printed, and never stored again. */
export const hideVoucherCodes = <Bill extends object>(bill: Bill): Bill =>
  JSON.parse(maskVoucherCodes(JSON.stringify(bill)))

/** A stored bill names the vouchers of other people's customers, and whoever reads a code can pay with it. */
export async function asPermitted<Bill extends object>(bill: Bill): Promise<Bill> {
  return (await isPermitted('gift_vouchers', 'view')) ? bill : hideVoucherCodes(bill)
}
