import { Refusal } from '../../../../../common/refusal'
import { counted } from '../../../../../common/text/counted'
import { UNKNOWN_VOUCHER_CODE } from '../../../../../common/vouchers/codes'
import type { GiftVoucher } from '../../../../../common/vouchers/voucher'
import { saveFile } from '../../../../documents/files'
import { loadScripts } from '../../../../documents/scriptFonts'
import { fileStamp, openPrintWindow } from './paper'
import { renderVoucherPdf } from './voucherPdf'
import { buildVoucherSheets, type VoucherPrintOptions } from './voucherSheets'

/** Empty for a voucher that may be printed. */
export function voucherPrintBlockReason(
  { code, status, printed_at }: GiftVoucher,
  canReprint: boolean,
): string {
  if (status === 'cancelled') return 'A cancelled voucher cannot be printed'
  if (code === UNKNOWN_VOUCHER_CODE)
    return 'Its code is not kept on this device: connect to the internet to print it'
  return printed_at && !canReprint ? 'Already printed. You need the reprint permission to print it again' : ''
}

/**
 * To be called in the press itself: the window opens before `find` is asked. Gives what went to the print dialog;
 * whether it was confirmed there, no browser tells.
 */
export async function printVouchers(
  find: () => Promise<readonly GiftVoucher[]>,
  options: VoucherPrintOptions,
): Promise<readonly GiftVoucher[]> {
  const popup = openPrintWindow('Preparing vouchers…')
  if (!popup) throw new Refusal('Allow pop-ups to print vouchers')
  try {
    const [vouchers] = await Promise.all([find(), loadScripts()])
    await popup.print(buildVoucherSheets(vouchers, options))
    return vouchers
  } catch (error) {
    popup.close()
    throw error instanceof Refusal ? error : new Error('Could not prepare print', { cause: error })
  }
}

/** Gives the name of the file. */
export async function downloadVouchersPdf(
  vouchers: readonly GiftVoucher[],
  options: VoucherPrintOptions,
  onPage: (done: number) => void,
): Promise<string> {
  const fileName = `gift-vouchers_${fileStamp()}_${counted(vouchers.length, 'voucher').replace(' ', '-')}.pdf`
  try {
    await saveFile(await renderVoucherPdf(vouchers, options, onPage), fileName)
    return fileName
  } catch (error) {
    throw new Error('Could not create the PDF', { cause: error })
  }
}
