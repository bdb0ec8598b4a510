import { accountRoutes } from './accounts/routes'
import { addressRoutes } from './addresses/routes'
import { aiRoutes } from './ai/routes'
import { aiAppConsentRoutes } from './aiApps/consentRoutes'
import { aiAppMcpRoutes } from './aiApps/mcpRoutes'
import { aiAppOAuthRoutes } from './aiApps/oauthRoutes'
import { chequeLayoutRoutes } from './banks/layoutRoutes'
import { bankRoutes } from './banks/routes'
import { billRoutes } from './bills/routes'
import { consoleRoutes } from './console/routes'
import { customerTypeRoutes } from './customers/typeRoutes'
import { displayRoutes } from './display/routes'
import { recalculationRoutes } from './employees/recalculation'
import { employeeRoutes } from './employees/routes'
import { helpRoutes } from './help/routes'
import { applicationFiles } from './http/applicationFiles'
import { healthRoutes } from './http/health'
import { importRoutes } from './imports/routes'
import { labelColumnRoutes } from './labels/columnRoutes'
import { labelTemplateRoutes } from './labels/templateRoutes'
import { logRoutes } from './logs/routes'
import { smsGatewayRoutes } from './messages/gateway/routes'
import { whatsAppBillRoutes } from './messages/whatsAppBills'
import { pictureRoutes } from './pictures/routes'
import { presenceRoutes } from './presence/routes'
import { printingRoutes } from './printing/routes'
import { itemCodeCounterRoutes } from './products/itemCodeCounter'
import { productRoutes } from './products/product'
import { productSummaryRoutes } from './products/summary'
import { notificationRoutes } from './push/routes'
import { receiptRoutes } from './receipts/routes'
import { registerRoutes } from './registers/routes'
import { releaseRoutes } from './releases/routes'
import { reportRoutes } from './reports/routes'
import { salesRoutes } from './sales/routes'
import { settingsRoutes } from './settings/routes'
import { shopDesignRoutes } from './shopfront/design/routes'
import { shopOrderRoutes } from './shopfront/orders/routes'
import { publicShopRoutes } from './shopfront/publicRoutes'
import { shopPublishRoutes } from './shopfront/publishRoutes'
import { shopSettingsRoutes } from './shopfront/settingsRoutes'
import { socialRoutes } from './social/routes'
import { syncRoutes } from './sync/routes'
import { voucherPrintSettingsRoutes } from './vouchers/printSettings'
import { voucherReadRoutes } from './vouchers/readRoutes'
import { voucherWriteRoutes } from './vouchers/writeRoutes'

/** What anybody may ask. */
// biome-ignore format: one to a line and by the alphabet, so that additions merge by themselves
export const OPEN_ROUTES = [
  aiAppMcpRoutes,
  aiAppOAuthRoutes,
  applicationFiles,
  billRoutes,
  healthRoutes,
  logRoutes,
  publicShopRoutes,
  releaseRoutes,
]

/** What needs a session, unless a route itself says otherwise. */
// biome-ignore format: as above
export const CLOSED_ROUTES = [
  accountRoutes,
  addressRoutes,
  aiAppConsentRoutes,
  aiRoutes,
  bankRoutes,
  chequeLayoutRoutes,
  consoleRoutes,
  customerTypeRoutes,
  displayRoutes,
  employeeRoutes,
  importRoutes,
  helpRoutes,
  itemCodeCounterRoutes,
  labelColumnRoutes,
  labelTemplateRoutes,
  notificationRoutes,
  pictureRoutes,
  presenceRoutes,
  productRoutes,
  printingRoutes,
  productSummaryRoutes,
  recalculationRoutes,
  receiptRoutes,
  registerRoutes,
  reportRoutes,
  salesRoutes,
  settingsRoutes,
  shopDesignRoutes,
  shopOrderRoutes,
  shopPublishRoutes,
  shopSettingsRoutes,
  socialRoutes,
  smsGatewayRoutes,
  syncRoutes,
  voucherPrintSettingsRoutes,
  voucherReadRoutes,
  voucherWriteRoutes,
  whatsAppBillRoutes,
]
