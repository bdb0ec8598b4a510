/*
 * Turns the permission catalogue into modules with readable labels for the dialog that edits them.
 * PERMISSIONS decides which modules and actions exist and in what order; the two tables here only
 * supply the words.
 */
import { type Action, type Module, PERMISSIONS } from '../../../../common/staff/permissions'

/**
 * The Record type makes the compiler demand a label for each module, so a module added to the
 * catalogue cannot be forgotten here. The order of these lines has no effect on the screen.
 */
const MODULES: Record<Module, string> = {
  products: 'Products',
  staff: 'Staff',
  suppliers: 'Suppliers',
  categories: 'Categories',
  customers: 'Customers',
  reports: 'Reports',
  pos: 'POS',
  cash_registry: 'Cash Registry',
  business_settings: 'Business Settings',
  activity_center: 'Activity Center',
  gift_vouchers: 'Gift Vouchers',
}

/**
 * Labels are looked up by the action's name alone, without its module. Rewording "edit", for
 * example, changes it under every module that has that action, so a text meant for one module
 * needs an action name that no other module uses. As above, the compiler reports an action without
 * a label.
 */
const ACTIONS: Record<Action<Module>, string> = {
  view: 'View',
  add: 'Add',
  edit: 'Edit',
  recall: 'Recall closed register',
  view_sales_summary: 'View sales summary',
  delete: 'Delete',
  exchange: 'Exchange Items',
  refund: 'Refund Items',
  add_items: 'Add Items in POS',
  allow_sale_out_of_stock: 'Allow Sale Out of Stock',
  adjust_stock: 'Adjust Stock from POS',
  supervisor_exchange: 'Exchanges need owner/admin password',
  supervisor_refund: 'Refunds need owner/admin password',
  view_summary: 'View Summary',
  view_supply_summary: 'View Supply Summary',
  view_sales: 'View Sales',
  view_profit: 'View Profit',
  view_gross_profit: 'View Gross Profit',
  view_stocks: 'View Stocks',
  view_categories: 'View Categories',
  view_receipts: 'View Receipts',
  view_exchange: 'View Exchange',
  view_tax: 'View Tax',
  view_discount: 'View Discount',
  view_avg_sales: 'View Avg Sales',
  view_customers: 'View Customers',
  view_payment_modes: 'View Payment Modes',
  view_sold_by: 'View Sold By',
  add_payment: 'Add payments',
  edit_payment: 'Edit payments',
  delete_payment: 'Delete payments',
  create: 'Create / generate vouchers',
  cancel: 'Cancel / adjust vouchers',
  export: 'Export voucher batches',
  reprint: 'Print vouchers again (already printed)',
  redeem_voucher: 'Accept gift vouchers in POS',
}

/** The catalogue as the owner reads it. */
export function getPermissionModules() {
  // Lists of keys lose their type.
  return (Object.keys(PERMISSIONS) as Module[]).map(module => ({
    module,
    label: MODULES[module],
    actions: PERMISSIONS[module].map(action => ({ module, action, label: ACTIONS[action] })),
  }))
}
