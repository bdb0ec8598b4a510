/*
 * Holds the table of the workspace's pages and the functions that look them up by id. An entry
 * says how a page is titled, how wide it is, where its back button leads, who is offered it and
 * how it is drawn from the current `Workspace`. The components come through `lazily`, and `draw`
 * runs only when it is called, so building the table draws nothing. The home page stands outside
 * the table, and the lookups at the end allow for that.
 */
import { currentEntry } from '../foundation/pageHistory'
import { lazily } from '../ui/page/lazily'
import type { Page, Workspace } from './workspace'

/**
 * The import sits inside a function, so this line alone does not load the page's code. The string
 * repeats the component's name, here and in the entries below, so renaming a component means
 * changing both.
 */
const AccountsView = lazily(() => import('../backoffice/ledger/AccountsView'), 'AccountsView')
const BarcodePrinting = lazily(
  () => import('../printing/labels/first/single/BarcodePrinting'),
  'BarcodePrinting',
)
const BarcodePrintingV2 = lazily(
  () => import('../printing/labels/first/several/BarcodePrintingV2'),
  'BarcodePrintingV2',
)
const BarcodePrintingV3 = lazily(
  () => import('../printing/labels/jobs/screen/BarcodePrintingV3'),
  'BarcodePrintingV3',
)
const BarcodeSettings = lazily(
  () => import('../printing/labels/first/templates/BarcodeSettings'),
  'BarcodeSettings',
)
const BarcodeSettingsV2 = lazily(
  () => import('../printing/labels/designer/BarcodeSettingsV2'),
  'BarcodeSettingsV2',
)
const AddressPrintingPage = lazily(
  () => import('../printing/addresses/AddressPrintingPage'),
  'AddressPrintingPage',
)
const BillsView = lazily(() => import('../backoffice/bills/BillsView'), 'BillsView')
const BranchSettingsPage = lazily(() => import('../auth/business/BranchSettingsPage'), 'BranchSettingsPage')
const CashRegistryView = lazily(() => import('../backoffice/registers/CashRegistryView'), 'CashRegistryView')
const ChequePrintingV2Page = lazily(
  () => import('../printing/cheques/ChequePrintingV2Page'),
  'ChequePrintingV2Page',
)
const ErrorInboxPage = lazily(() => import('../admin/console/ErrorInboxPage'), 'ErrorInboxPage')
const DbUpdatesSidebar = lazily(() => import('../admin/device/updates/DbUpdatesSidebar'), 'DbUpdatesSidebar')
const ExpensesDashboard = lazily(
  () => import('../backoffice/expenses/ExpensesDashboard'),
  'ExpensesDashboard',
)
const CustomerDisplayPage = lazily(() => import('../display/CustomerDisplayPage'), 'CustomerDisplayPage')
const CustomerDisplaySettingsPage = lazily(
  () => import('../display/settings/CustomerDisplaySettingsPage'),
  'CustomerDisplaySettingsPage',
)
const CustomersView = lazily(() => import('../backoffice/customers/CustomersView'), 'CustomersView')
const GiftVouchersPage = lazily(() => import('../backoffice/vouchers/GiftVouchersPage'), 'GiftVouchersPage')
const EmployeesView = lazily(() => import('../backoffice/staff/EmployeesView'), 'EmployeesView')
const HelpPage = lazily(() => import('./help/HelpPage'), 'HelpPage')
const MetaShopPage = lazily(() => import('../channels/social/MetaShopPage'), 'MetaShopPage')
const MetaTestPage = lazily(() => import('../channels/social/MetaTestPage'), 'MetaTestPage')
const OfflineDbViewer = lazily(() => import('../admin/device/OfflineDbViewer'), 'OfflineDbViewer')
const OnlinePresencePage = lazily(() => import('../auth/presence/OnlinePresencePage'), 'OnlinePresencePage')
const PosPage = lazily(() => import('../till/screen/PosPage'), 'PosPage')
const PrinterSettings = lazily(() => import('../printing/printers/screen/PrinterSettings'), 'PrinterSettings')
const ProductAddEdit = lazily(() => import('../backoffice/productForm/ProductAddEdit'), 'ProductAddEdit')
const ProductImportPage = lazily(() => import('../backoffice/imports/ProductImportPage'), 'ProductImportPage')
const ProductsView = lazily(() => import('../backoffice/catalogue/ProductsView'), 'ProductsView')
const ProfilePage = lazily(() => import('./ProfilePage'), 'ProfilePage')
const RemovedStockView = lazily(() => import('../backoffice/stock/RemovedStockView'), 'RemovedStockView')
const ReportsView = lazily(() => import('../backoffice/reports/ReportsView'), 'ReportsView')
/**
 * This is no page of its own: the till gets it as a component. The page 'settings' draws
 * `SettingsScreen` instead.
 */
const SettingsModal = lazily(() => import('../settings/SettingsModal'), 'SettingsModal')
const SettingsScreen = lazily(() => import('./SettingsScreen'), 'SettingsScreen')
const ShopfrontPage = lazily(() => import('../backoffice/shopfront/ShopfrontPage'), 'ShopfrontPage')
const StaffManagement = lazily(() => import('../backoffice/staff/StaffManagement'), 'StaffManagement')
const SuppliersView = lazily(() => import('../backoffice/suppliers/SuppliersView'), 'SuppliersView')

/**
 * Used twice for the product form: as the page's `back` and as the form's own `onBack`, so both
 * ways out lead to the same place.
 */
const backToProducts = ({ goBack, openPage }: Workspace) => ({
  label: 'Back to products',
  // The depth is read at the press, not when the button is drawn. With earlier pages behind it, it
  // steps back; at depth 0, where the form was the first page opened, it opens the product list.
  go: () => (currentEntry().depth ? goBack() : openPage('productsView')),
})

/** On a large screen the form stands beside the list, which goes on as it is. */
const PRODUCT_FORM = { width: 'wide', sharesWith: 'productsView', back: backToProducts } as const

/**
 * Shared by 'barcodePrinting', 'barcodePrintingV2' and 'barcodeSettings'. It is spread last in
 * those entries, so a key to be changed for one of them must be written after the spread, or this
 * one wins.
 */
const FIRST_LABELS = {
  icon: 'barcodePrintingV3',
  width: 'management',
  back: ({ goBack }: Workspace) => ({ label: 'Back to previous page', go: goBack }),
} as const

/**
 * Draws the list together with the form. Only an undefined id means a new product: the key is then
 * 'add', while product 7 gives 'edit-7', so moving from one product to another changes the key.
 */
const drawProductForm = (workspace: Workspace, productId?: string | number) => (
  <ProductsView
    formKey={productId === undefined ? 'add' : `edit-${productId}`}
    form={<ProductAddEdit productId={productId} onBack={backToProducts(workspace).go} />}
  />
)

/** Drawn by the workspace itself: it offers the other pages. */
export const HOME: Omit<Page, 'draw'> = { id: 'dashboard', title: 'Dashboard', icon: 'dashboard' }

/**
 * Every page of the workspace, by the alphabet of their ids, so that two new ones seldom meet. A new page is one entry
 * here; the home page, the drawer and the tabs offer it from then on in the place they keep for its id (tiles.ts,
 * drawer/drawerPages.ts, FooterNav.tsx).
 */
const PAGES: Page[] = [
  {
    id: 'accounts',
    title: 'Accounts',
    icon: 'accounts',
    about: 'Where the money is, and which cheques are still to come',
    width: 'management',
    draw: workspace => <AccountsView user={workspace.user} />,
  },
  {
    id: 'addProduct',
    title: 'Add Product',
    icon: 'products',
    ...PRODUCT_FORM,
    draw: workspace => drawProductForm(workspace),
  },
  {
    id: 'addressPrinting',
    title: 'Address Printing',
    icon: 'addressPrinting',
    about: 'Parcel labels on plain A4, with their boxes numbered',
    width: 'wide',
    draw: workspace => <AddressPrintingPage user={workspace.user} />,
  },
  {
    id: 'barcodePrinting',
    title: 'Barcode Printing',
    ...FIRST_LABELS,
    // `titleOf` gives "Barcode Printing" for this id and for 'barcodePrintingV3' alike, so tell
    // the two apart by id, never by title.
    draw: () => <BarcodePrinting />,
  },
  {
    id: 'barcodePrintingV2',
    title: 'Barcode Printing V2',
    ...FIRST_LABELS,
    draw: () => <BarcodePrintingV2 />,
  },
  {
    id: 'barcodePrintingV3',
    title: 'Barcode Printing',
    icon: 'barcodePrintingV3',
    about: 'The stickers that new goods still need',
    width: 'wide',
    // Written out because this page is wide, unlike those that take `FIRST_LABELS`.
    back: ({ goBack }) => ({ label: 'Back to previous page', go: goBack }),
    draw: () => <BarcodePrintingV3 />,
  },
  {
    id: 'barcodeSettings',
    title: 'Barcode Settings',
    ...FIRST_LABELS,
    draw: () => <BarcodeSettings />,
  },
  {
    id: 'barcodeSettingsV2',
    title: 'Barcode Design',
    icon: 'barcodePrintingV3',
    width: 'management',
    // The same values as in `FIRST_LABELS`, but not taken from there: a change to that constant
    // does not reach this entry.
    back: ({ goBack }) => ({ label: 'Back to previous page', go: goBack }),
    draw: () => <BarcodeSettingsV2 />,
  },
  {
    id: 'bills',
    title: 'Supplier Bills',
    icon: 'bills',
    about: 'What was billed, and how much of it is in stock',
    width: 'management',
    draw: () => <BillsView />,
  },
  {
    id: 'businessBranch',
    title: 'Business & Branch',
    icon: 'business_branch',
    about: 'Names, addresses and branches of your shop',
    width: 'management',
    // The rules in `isOffered` take the viewer as it is at the time of the call, so the answer can
    // change once rights have been loaded. An entry without the function sets no such condition
    // here.
    isOffered: viewer => viewer.hasPermission('business_settings', 'view'),
    draw: workspace => <BranchSettingsPage user={workspace.user} />,
  },
  {
    id: 'cashRegistry',
    title: 'Cash Registry',
    icon: 'cashRegistry',
    about: 'What is in the drawer, and how each day was closed',
    width: 'management',
    // A role of null counts as no, so the page is not offered before a role is known. Every role
    // but 'cashier' passes, including one that is added later.
    isOffered: viewer => viewer.userRole !== null && viewer.userRole !== 'cashier',
    draw: () => <CashRegistryView />,
  },
  {
    id: 'chequePrintingV2',
    title: 'Cheque Printing 2.0',
    icon: 'chequePrintingV2',
    about: 'Print on the leaves of your cheque book',
    width: 'management',
    draw: ({ user }) => <ChequePrintingV2Page currentUser={user} />,
  },
  {
    id: 'customerDisplay',
    title: 'Customer Display',
    icon: 'customerDisplay',
    // Leads to the home page, whichever page was open before.
    draw: ({ goHome }) => <CustomerDisplayPage canSearch onBack={goHome} />,
  },
  {
    id: 'customerDisplaySettings',
    title: 'Customer Display Settings',
    icon: 'customerDisplay',
    about: 'Second screen',
    draw: () => <CustomerDisplaySettingsPage />,
  },
  {
    id: 'customers',
    title: 'Customers',
    icon: 'customers',
    about: 'Who buys from you, and what they owe',
    width: 'management',
    isOffered: viewer => viewer.hasPermission('customers', 'view'),
    draw: workspace => <CustomersView user={workspace.user} />,
  },
  {
    id: 'dbUpdates',
    title: 'DB Updates',
    icon: 'offline_db',
    width: 'management',
    back: ({ goHome }) => ({ label: 'Back', go: goHome }),
    draw: () => <DbUpdatesSidebar />,
  },
  {
    id: 'editProduct',
    title: 'Edit Product',
    icon: 'products',
    ...PRODUCT_FORM,
    // The fallback keeps the id from being undefined, which `drawProductForm` would take for
    // adding a new product.
    draw: workspace => drawProductForm(workspace, workspace.params.productId ?? ''),
  },
  {
    id: 'employees',
    title: 'Employees',
    icon: 'employees',
    about: 'Who works here, when, and for what pay',
    width: 'management',
    draw: () => <EmployeesView />,
  },
  {
    id: 'errorInbox',
    title: 'Admin Panel',
    icon: 'error_inbox',
    width: 'wide',
    isOffered: viewer => viewer.isPlatformOwner,
    // The key makes React build the page afresh when the id or the email changes, so nothing that
    // one account had on the screen is carried over to the next.
    draw: ({ user }) => <ErrorInboxPage key={`${user.id}:${user.email}`} user={user} />,
  },
  {
    id: 'expenses',
    title: 'Expenses',
    icon: 'expenses',
    about: 'What was paid out of the drawer, and to whom',
    width: 'management',
    // Takes only the branch name, unlike most entries that need the account and pass on the whole
    // user.
    draw: workspace => <ExpensesDashboard branchName={workspace.user.branch_name} />,
  },
  {
    id: 'giftVouchers',
    title: 'Gift Vouchers',
    icon: 'giftVouchers',
    about: 'Make and print vouchers, and see what is left on them',
    width: 'management',
    isOffered: viewer => viewer.hasPermission('gift_vouchers', 'view'),
    draw: () => <GiftVouchersPage />,
  },
  {
    id: 'help',
    title: 'Help & Support',
    icon: 'help',
    about: 'How each page works, and whom to ask',
    width: 'management',
    // Handed in so that help can leave out topics whose `needsPage` is not in this table. The
    // function is declared further down, which works because `draw` is called only after the whole
    // module has run.
    draw: () => <HelpPage isPage={isPage} />,
  },
  {
    id: 'metaLab',
    title: 'Meta Lab',
    icon: 'metaLab',
    about: 'Check the social accounts of a business by hand',
    width: 'management',
    isOffered: viewer => viewer.isPlatformOwner,
    // `Number` accepts the id as text or as a number: '12' and 12 both arrive as 12.
    draw: ({ user }) => <MetaTestPage businessId={Number(user.business_id)} />,
  },
  {
    id: 'metaShop',
    title: 'Meta shop',
    icon: 'metaShop',
    about: 'Your products on WhatsApp, Facebook and Instagram',
    width: 'management',
    // Wider than 'metaLab', which asks for the platform owner alone: here the owner or an admin of
    // the business is enough.
    isOffered: viewer => viewer.isPlatformOwner || viewer.isOwnerOrAdmin,
    draw: ({ user }) => <MetaShopPage businessId={Number(user.business_id)} />,
  },
  {
    id: 'offlineDb',
    title: 'Offline Database',
    icon: 'offline_db',
    width: 'management',
    // Also while work is unsent: a restored server refuses changes to what it has lost, until that is recovered here.
    draw: ({ user }) => <OfflineDbViewer user={user} />,
  },
  {
    id: 'onlinePresence',
    title: 'Online Sessions',
    icon: 'onlinePresence',
    width: 'management',
    // Names its target instead of stepping back, so it ends at the settings even when the page was
    // reached from elsewhere.
    back: ({ openPage }) => ({ label: 'Back to settings', go: () => openPage('settings') }),
    draw: workspace => <OnlinePresencePage user={workspace.user} />,
  },
  {
    id: 'pos',
    title: 'Point of Sale',
    icon: 'pos',
    about: 'Scan, take the money, hand over the receipt',
    width: 'full',
    // The settings dialog is passed as a component, not as a drawn element, so the till decides
    // when to draw it and with which props.
    draw: workspace => <PosPage user={workspace.user} onBack={workspace.goHome} Settings={SettingsModal} />,
  },
  {
    id: 'printerSettings',
    title: 'Printer Settings',
    icon: 'printerSettings',
    about: 'Where the receipts of this device are printed',
    width: 'management',
    draw: () => <PrinterSettings />,
  },
  {
    id: 'productImport',
    title: 'Import Products',
    icon: 'productImport',
    about: "Turn a supplier's load list into products and stock",
    width: 'wide',
    choosesBranch: true,
    // Load lists tell what the goods cost.
    isOffered: viewer =>
      viewer.hasPermission('products', 'add') || viewer.hasPermission('products', 'view_supply_summary'),
    // Either of the two rights above is enough; they need not be held together.
    draw: () => <ProductImportPage />,
  },
  {
    id: 'productsView',
    title: 'Products',
    icon: 'products',
    about: 'What you sell, its prices and its stock',
    width: 'wide',
    isOffered: viewer => viewer.hasPermission('products', 'view'),
    // The same component as in `drawProductForm`, here without a form beside the list.
    draw: () => <ProductsView />,
  },
  {
    id: 'profile',
    title: 'Profile',
    icon: 'profile',
    draw: workspace => <ProfilePage user={workspace.user} />,
  },
  {
    id: 'removedStock',
    title: 'Removed Stock',
    icon: 'removedStock',
    about: 'What was damaged or written off, and what goes back',
    width: 'management',
    draw: workspace => <RemovedStockView user={workspace.user} />,
  },
  {
    id: 'reports',
    title: 'Reports',
    icon: 'reports',
    about: 'How the day went, and the bills behind each number',
    width: 'management',
    isOffered: viewer => viewer.hasPermission('reports', 'view'),
    draw: () => <ReportsView />,
  },
  {
    id: 'settings',
    title: 'Settings',
    icon: 'settings',
    about: 'The start page, the till, receipts and keys',
    width: 'management',
    draw: workspace => <SettingsScreen userId={workspace.user.id} />,
  },
  {
    id: 'shopfront',
    title: 'Shopfront',
    icon: 'shopfront',
    about: 'Your online shop, its look and its orders',
    width: 'wide',
    draw: ({ user }) => <ShopfrontPage userId={user.id} businessId={Number(user.business_id)} />,
  },
  {
    id: 'staff',
    title: 'Staff Management',
    icon: 'staff',
    about: 'Manage team members, roles and access.',
    width: 'management',
    isOffered: viewer => viewer.hasPermission('staff', 'view'),
    draw: () => <StaffManagement />,
  },
  {
    id: 'suppliers',
    title: 'Suppliers',
    icon: 'suppliers',
    about: 'Who delivers to you, and what you owe them',
    width: 'management',
    isOffered: viewer => viewer.hasPermission('suppliers', 'view'),
    draw: () => <SuppliersView />,
  },
]

/**
 * Gives the first entry with this id, or undefined. Ids must stay unique, since a second entry
 * with the same id would never be found. The home page is not in the table, so its id gives
 * undefined too.
 */
export const findPage = (id: string) => PAGES.find(page => page.id === id)

/**
 * For 'dashboard' the fallback is the right title. An unknown id gets "Dashboard" as well, so this
 * cannot tell whether a page exists; ask `isPage` for that.
 */
export const titleOf = (id: string): string => findPage(id)?.title ?? HOME.title

/**
 * The home page is checked by itself because `findPage` does not know it. This says only that the
 * page exists, not that the viewer is offered it.
 */
export const isPage = (id: string): boolean => id === HOME.id || findPage(id) !== undefined
