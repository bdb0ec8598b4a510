/*
 * Works out the store name and logo for a voucher from the receipt settings and the local list of
 * businesses. A failed read of either counts as finding nothing there, so the result falls back to
 * 'Gift Voucher' and an empty logo.
 */
import { firstText } from '../../../../../common/text/cleanText'
import { isEmbeddedPicture } from '../../../../../common/vouchers/printSettings'
import { localBusinesses } from '../../../../auth/businessList'
import { readLogoBitmap } from '../../../../printing/receipts/escpos/logo'
import { bitmapToPngDataUrl } from '../../../../printing/receipts/template/bitmapToPngDataUrl'
import { getBusinessReceiptSettings } from '../../../../printing/receipts/template/businessReceiptSettings'

export interface Branding {
  storeName: string
  receiptLogo: string
}

const isLogo = (source: string) => isEmbeddedPicture(source) || /^https?:\/\//.test(source)

/** The name and the logo that the shop's bills carry. From the device's copy: nobody waits for them. */
export async function loadVoucherBranding(businessId: unknown): Promise<Branding> {
  const settings = (await getBusinessReceiptSettings({ preferCache: true }).catch(() => null)) ?? {}
  const businesses = await localBusinesses().catch(() => [])
  const names = [settings.business_name, businesses.find(({ id }) => id === businessId)?.business_name]
  // The name in the receipt settings goes before the one in the business list. Blank names and the
  // default 'My Business' are passed over.
  const storeName =
    names.map(name => firstText(name)).find(name => name && name !== 'My Business') ?? 'Gift Voucher'
  if (settings.show_logo === false) return { storeName, receiptLogo: '' }

  // The first source that `isLogo` accepts wins, in this order. Only if there is none is
  // `logo_data` read as a bitmap and turned into a PNG.
  const picture = [settings.logo_original_dataurl, settings.logo_preview, settings.logo_url]
    .map(source => firstText(source))
    .find(isLogo)
  const bitmap = picture ? null : readLogoBitmap(settings.logo_data)
  return { storeName, receiptLogo: picture ?? (bitmap && bitmapToPngDataUrl(bitmap)) ?? '' }
}
