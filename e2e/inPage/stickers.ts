/*
 * Gives label printing journeys their footing from inside the page: a label printer, a saved
 * design and stock to print for. Loading it sets where API calls get their token, then adds the
 * functions to the window as stickerServices.
 */
import { authService } from '../../app/auth/authService'
import { saveTemplateV2 } from '../../app/data/labels/templateStore'
import { findProductRow } from '../../app/data/products/productLookups'
import { createStockAdjustment } from '../../app/data/stock/recordMovement'
import { setTokenSource } from '../../app/foundation/api'
import { storeChoice } from '../../app/printing/printers/printerChoice'
import { addPrinter, getAllLocalPrinters } from '../../app/printing/printers/printerRegistry'
import { createDefaultTemplateV2 } from '../../common/labels/factories'
import type { BarcodeTemplateV2 } from '../../common/labels/template'

setTokenSource(() => authService.getToken())

const stickerServices = {
  /** The plugged-in USB printer becomes this device's for labels. */
  async chooseLabelPrinter() {
    await addPrinter({
      printer_name: 'Labels',
      printer_type: 'usb',
      connection_string: 'USB-04B8-0202',
      is_barcode_printer: true,
    })
    // The choice falls on the first printer in the registry, so the new one is chosen only if no
    // other is listed before it.
    storeChoice('barcode', (await getAllLocalPrinters())[0]?.id ?? null)
  },
  // The given fields are spread last and win over the defaults, so a caller names just what
  // differs.
  saveDesign: (fields: Partial<BarcodeTemplateV2>) =>
    saveTemplateV2({ ...createDefaultTemplateV2(), ...fields }),
  stockOf: async (product: number) => (await findProductRow(product))?.stock,
  deliver: (product: number, quantity: number) => createStockAdjustment(product, 'add', quantity),
}

Object.assign(window, { stickerServices })
