/*
 * Builds the card's PDF in a real browser, renders its page at a printer's resolution and reads
 * the QR code back from the pixels. So the drawing, the PDF and the code's legibility are tested
 * together, with short, Sinhala and overlong names.
 */
import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill'
import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import { expect, test } from 'vitest'
import wasmAddress from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { generateEmployeeQrCode } from '../../../../../common/staff/cardCodes'
import { buildEmployeeIdCardPdf } from './idCard'

GlobalWorkerOptions.workerSrc = readerAddress
prepareZXingModule({ overrides: { locateFile: () => wasmAddress } })

const LONG = 'Herath Mudiyanselage Asha Kumari Wijesinghe Bandaranayake of Kandy '.repeat(3)

// The Sinhala name holds no character that the file name keeps, so it shrinks to one underscore;
// the long one is cut after 40 characters. The blank canvas stands in for both logo and photo.
test.each([
  ['Asha Perera', null, 'ID_Card_Asha_Perera.pdf'],
  ['ආශා පෙරේරා', null, 'ID_Card__.pdf'],
  [LONG, document.createElement('canvas'), 'ID_Card_Herath_Mudiyanselage_Asha_Kumari_Wijesin.pdf'],
])('card %# is one page of 54 by 86 mm whose code a scanner reads', async (name, logo, expectedName) => {
  const qrCode = generateEmployeeQrCode()
  const { blob, fileName } = await buildEmployeeIdCardPdf({
    companyName: name,
    employeeName: name,
    logo,
    photo: logo,
    qrCode,
  })
  const pdf = await getDocument(await blob.arrayBuffer()).promise
  const page = await pdf.getPage(1)
  // Eight dots a millimetre, as a plain card printer has.
  const viewport = page.getViewport({ scale: (8 * 25.4) / 72 })
  const [width, height] = [Math.round(viewport.width), Math.round(viewport.height)]
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  await page.render({ canvas, viewport }).promise

  expect([fileName, pdf.numPages, width / 8, height / 8]).toEqual([expectedName, 1, 54, 86])
  expect(await new BarcodeDetector({ formats: ['qr_code'] }).detect(canvas)).toMatchObject([
    { rawValue: qrCode },
  ])
})
