/*
 * Gathers what an employee's identity card shows and turns a drawn card into a PDF with its file
 * name. Reading and building are separate steps joined by the IdCard value, so the same data can
 * also be drawn without a PDF. Reading also loads the script fonts, which have to be there before
 * the names are measured and drawn.
 */
import type { StoredReceiptSettings } from '../../../../../common/receipt/receiptSettings'
import { firstText } from '../../../../../common/text/cleanText'
import { localBusinesses } from '../../../../auth/businessList'
import { getCurrentUserContext } from '../../../../auth/scope'
import { type Employee, employeeName, employeePhoto } from '../../../../data/employees/employees'
import { createPdf } from '../../../../documents/createPdf'
import { loadScripts } from '../../../../documents/scriptFonts'
import { readLogoBitmap } from '../../../../printing/receipts/escpos/logo'
import { bitmapToPngDataUrl } from '../../../../printing/receipts/template/bitmapToPngDataUrl'
import { getBusinessReceiptSettings } from '../../../../printing/receipts/template/businessReceiptSettings'
import { type Drawable, drawIdCard, type IdCard } from './drawIdCard'

const [ID_CARD_WIDTH_MM, ID_CARD_HEIGHT_MM] = [54, 86]
/**
 * The longest that one picture may hold up the card.
 */
const PICTURE_WAIT_MS = 2000

/** All that stands on his card. A picture that cannot be had is left out. */
export async function readIdCard(employee: Partial<Employee>, qrCode: string | null): Promise<IdCard> {
  // These come first because the logo is found through the receipt settings.
  const [receipt, { business_id }, businesses] = await Promise.all([
    getBusinessReceiptSettings({ preferCache: true }),
    getCurrentUserContext(),
    localBusinesses(),
  ])
  // The third result is dropped on purpose: loadScripts is awaited here just so that the card is
  // not drawn too early.
  const [logo, photo] = await Promise.all([
    readLogo(receipt),
    loadPicture(employeePhoto(employee)),
    loadScripts(),
  ])
  const business = businesses.find(({ id }) => id === Number(business_id))
  const companyName = firstText(business?.business_name, receipt?.business_name) || 'Company'
  return {
    companyName,
    employeeName: employeeName(employee),
    logo,
    photo,
    qrCode,
  }
}

export async function buildEmployeeIdCardPdf(card: IdCard): Promise<{ blob: Blob; fileName: string }> {
  const pdf = await createPdf({ format: [ID_CARD_WIDTH_MM, ID_CARD_HEIGHT_MM] })
  const picture = drawIdCard(document.createElement('canvas'), card)
  // 54 by 86 has the same proportions as the 540 by 860 drawing, so the picture fills the page
  // without being stretched. Change one pair and the other must follow.
  pdf.addImage(picture, 'PNG', 0, 0, ID_CARD_WIDTH_MM, ID_CARD_HEIGHT_MM, undefined, 'FAST')
  // A run of other characters becomes one underscore, so "Asha Perera" gives
  // ID_Card_Asha_Perera.pdf.
  const fileName = `ID_Card_${card.employeeName.replace(/[^\w.-]+/g, '_').slice(0, 40)}.pdf`
  return { blob: pdf.output('blob'), fileName }
}

/**
 * Answers null for an empty address, a failed load or a picture without width, so the card is
 * still made. crossOrigin is assigned before src, as setting src starts the request.
 */
function loadPicture(address: string): Promise<Drawable | null> {
  if (!address) return Promise.resolve(null)
  return new Promise(resolve => {
    // A canvas gives nothing back once another site's picture was drawn on it unasked.
    const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
    image.onload = () => resolve(image.width > 0 ? image : null)
    image.onerror = () => resolve(null)
    // A promise settles once, so whichever comes first counts: a picture that arrives after the
    // wait is ignored.
    setTimeout(resolve, PICTURE_WAIT_MS, null)
  })
}

/** In colour where the receipt's template has it so, else the dots that the receipt printer gets. */
function readLogo(receipt: StoredReceiptSettings | null): Promise<Drawable | null> {
  const address = firstText(receipt?.logo_original_dataurl, receipt?.logo_preview, receipt?.logo_url)
  // The stored dots are decoded just when no address is known.
  const bitmap = address ? null : readLogoBitmap(receipt?.logo_data)
  return loadPicture(address || (bitmap && bitmapToPngDataUrl(bitmap)) || '')
}
