import type { HelpSection } from './types'

/** Buttons and pages are named as the screens name them: whoever renames one looks here too. */
export const HELP_GUIDE_CATALOGUE: readonly HelpSection[] = [
  {
    id: 'overview',
    icon: 'dashboard',
    title: 'Dashboard overview',
    intro:
      'The home page has a tile for each page that your rights allow. The header names the branch that you work in and shows whether this device has sent everything.',
    topics: [
      {
        id: 'overview',
        title: 'Using the dashboard',
        text: 'Tap a tile to open its page and the branch name to change branch. The menu holds Staff Management, your profile, Appearance and Logout.',
      },
    ],
  },
  {
    id: 'pos',
    icon: 'pos',
    title: 'Point of Sale (POS)',
    intro:
      'The till sells with or without a network, once a register is open. Scan or type anywhere: no field has to be pressed first.',
    topics: [
      {
        id: 'pos.selling',
        title: 'Selling & checkout',
        text: 'Scan or search each item. 3+ adds three more, 10% takes ten percent off and 50- takes off Rs 50. Press a payment key; type the amount first to give change or to pay in parts.',
      },
      {
        id: 'pos.hold',
        title: 'Hold & held bills',
        text: 'Hold bill (F3) puts the cart aside with a note. With an empty cart the same key lists the held bills, and Retrieve brings one back at any till of the branch.',
      },
      {
        id: 'pos.refund',
        title: 'Refunds',
        text: 'Scan the receipt’s QR code or type # and the bill number, tick what comes back and press Refund. Each payment method gets its share, so only the cash leaves the drawer.',
      },
      {
        id: 'pos.exchange',
        title: 'Exchange & tokens',
        text: 'Open the bill as for a refund, tick the goods and press Exchange. Add the new goods, then scan the token or choose it under Tokens (F4): its value comes off the bill.',
      },
      {
        id: 'pos.cashier',
        title: 'Cashier login & time clock',
        text: 'Cashiers sign in at the till with their four-digit PIN, and Lock guards it during a break. To clock in or out, use Time clock in the till’s panel or scan your ID card.',
      },
      {
        id: 'pos.display',
        title: 'Customer display from POS',
        text: 'A connected display follows the bill by itself: the customer sees each line and the total while you scan.',
        needsPage: 'customerDisplaySettings',
      },
    ],
  },
  {
    id: 'products',
    icon: 'products',
    title: 'Products & inventory',
    intro:
      'Products lists what this branch sells, with its price, cost and stock. Sales, refunds and deliveries change the stock by themselves.',
    topics: [
      {
        id: 'products.add-edit',
        title: 'Add / edit product',
        text: 'Press Add Product, or Edit on a product. Enter leads from field to field and saves at the last; supplier, bill and category stay for the next product of the delivery.',
      },
      {
        id: 'products.ai-photo',
        title: 'AI photo extract',
        text: 'Press AI Photo in the product form, photograph the packet and choose Extract Data from Photos. Check the fields before you save. It needs a network and a key in AI Settings.',
      },
      {
        id: 'products.stock',
        title: 'Stock adjustment',
        text: 'A product’s stock dialog books Stock In and Stock Out and shows its history. For a whole delivery turn on Add stock at the till: scan, quantity, Enter, next scan.',
      },
      {
        id: 'products.images',
        title: 'Images',
        text: 'Tap a product’s photo to see it large, or to add another from the camera or a file. In the product form Alt+P opens the camera.',
      },
      {
        id: 'products.search',
        title: 'Search & filters',
        text: 'Search by name, item code or barcode. Filter & Sort narrows the list, groups it and changes its order.',
      },
      {
        id: 'products.low-stock',
        title: 'Low stock',
        text: 'The Low Stock filter keeps the products at or below the figure beside it. Those that were marked Need to Buy have a filter of their own: your shopping list.',
      },
    ],
  },
  {
    id: 'customers',
    icon: 'customers',
    title: 'Customers',
    intro:
      'Each customer has an account of what was bought on credit and what was paid. A cheque counts once it has cleared.',
    topics: [
      {
        id: 'customers',
        title: 'Customers & credit accounts',
        text: 'At the till, @ and a name or number puts a customer on the bill, and * puts what is left on their account. To take a payment, open the customer under Customers and press Add Payment.',
      },
    ],
  },
  {
    id: 'suppliers',
    icon: 'suppliers',
    title: 'Suppliers',
    intro:
      'Suppliers shows who delivers to you and what you still owe. Supplier Bills shows how much of each bill has been entered as stock.',
    topics: [
      {
        id: 'suppliers',
        title: 'Suppliers & purchase bills',
        text: 'Open a supplier and choose Add Supplier Bill for a delivery or Add Transaction for a payment. Pick that bill in the product form when you enter its goods.',
      },
    ],
  },
  {
    id: 'accounts',
    icon: 'accounts',
    title: 'Accounts',
    intro:
      'An account holds its opening balance plus all that is completed. Pending cheques stand apart, week by week, until you mark them completed.',
    topics: [
      {
        id: 'accounts',
        title: 'Accounts & transfers',
        text: 'Add Transaction records income, a payment or a transfer between two accounts. Link each payment method to an account in the full settings, and closing a register books the takings there.',
      },
    ],
  },
  {
    id: 'reports',
    icon: 'reports',
    title: 'Reports',
    intro:
      'Reports are worked out on this device from its copy of the branch, so they open without a network too. You see only the figures that your rights allow.',
    topics: [
      {
        id: 'reports',
        title: 'Sales & profit reports',
        text: 'Choose a period, then tap any figure for the bills behind it. Table view and shares of the net profit are switched on under Settings, Reports.',
      },
    ],
  },
  {
    id: 'cash-registry',
    icon: 'cashRegistry',
    title: 'Cash Registry',
    intro:
      'A register is one drawer from its opening count to its closing count. Cash Registry keeps the report of each one and prints it again.',
    topics: [
      {
        id: 'cash-registry',
        title: 'Open, cash in/out, close',
        text: 'Count the drawer to open it. Cash In and Cash Out record money that is no sale. At the till, tap Close register to count and close, or hold it to take cash out.',
      },
    ],
  },
  {
    id: 'expenses',
    icon: 'expenses',
    title: 'Expenses',
    intro:
      'An expense is cash paid out of the open register, so the closing count allows for it. A Salary expense is also an advance on that employee’s pay of this month.',
    topics: [
      {
        id: 'expenses',
        title: 'Recording expenses',
        text: 'Add it on the Expenses page or in the till’s panel: amount, category and, if you have one, a photo of the receipt.',
      },
    ],
  },
  {
    id: 'bills',
    icon: 'bills',
    title: 'Bills',
    intro:
      'The bills of your sales are found at the till; those of your suppliers stand on the page Supplier Bills.',
    topics: [
      {
        id: 'bills',
        title: 'Find & reprint bills',
        text: 'Search in Bill history, or type # and the bill number. Open it and press Print for another receipt; Recall puts it back in the cart for one correction.',
      },
    ],
  },
  {
    id: 'barcode',
    icon: 'barcodePrintingV3',
    title: 'Barcode Print V3',
    intro:
      'New goods ask for stickers, and Barcode Printing lists what is waiting. Its Designer keeps the label templates of the branch.',
    topics: [
      {
        id: 'barcode',
        title: 'Printing barcode labels',
        text: 'Choose the label printer in Printer Settings, check the counts and print. Printed stickers leave the list; History prints a batch again or recalls it.',
      },
    ],
  },
  {
    id: 'cheque',
    icon: 'chequePrintingV2',
    title: 'Cheque Printing 2.0',
    intro:
      'Prints payee, date and amount on the leaves of your own cheque book, typed by hand or taken from the cheques in Accounts.',
    topics: [
      {
        id: 'cheque',
        title: 'Cheque layout & print',
        text: 'Choose the bank and print the PDF at its actual size, first on plain paper. Edit My Layout moves the fields to fit your leaf; after a jam, History recalls the batch.',
      },
    ],
  },
  {
    id: 'address',
    icon: 'addressPrinting',
    title: 'Address Printing',
    intro:
      'Prints parcel labels on plain A4 with an ordinary printer, for saved addresses, customers and suppliers. It works without a network.',
    topics: [
      {
        id: 'address.layouts',
        title: 'A4 Layouts (2, 4, and 8 Cells)',
        text: 'Choose 2 labels to a sheet for large cartons, 4 for ordinary boxes or 8 for small parcels. The preview shows the sheet before you print.',
      },
      {
        id: 'address.recipients',
        title: 'Recipients & Database Auto-Save',
        text: 'Tick the recipients, or type a label once under Manual. An address that you fill in for a customer or supplier is saved on their record.',
      },
      {
        id: 'address.boxes',
        title: 'Sequential Box Numbering & Delivery Notes',
        text: 'Give each recipient a number of boxes, and a note if you like. A second delivery goes on at the next box number unless you choose Reset to start from Box 1.',
      },
      {
        id: 'address.ink',
        title: 'Color Modes & Fragile Stickers',
        text: 'Print with a red FRAGILE mark, in Pure Black & White for a laser printer, or with Save Black Cartridge, which mixes dark ink from the colours.',
      },
      {
        id: 'address.sender',
        title: 'Sender Reference (1/5th Strip)',
        text: 'Your shop’s name and phones stand small at the foot of every label, so that couriers do not take you for the recipient. Change them in that page’s Settings.',
      },
    ],
  },
  {
    id: 'gift-vouchers',
    icon: 'giftVouchers',
    title: 'Gift Vouchers',
    intro:
      'Make and print vouchers on the Gift Vouchers page; the till sells them and takes them as payment.',
    topics: [
      {
        id: 'gift.lifecycle',
        title: 'Two-Stage Anti-Theft Lifecycle',
        text: 'A printed voucher is worth nothing until a till has sold it, so a stolen blank buys nothing. The first scan sells it, and every later scan pays with it.',
      },
      {
        id: 'gift.generate',
        title: 'Batch Generation & Holiday Campaigns',
        text: 'Bulk generate makes up to 5000 vouchers of one value under a batch name, with an expiry date and a discount on use if you want them.',
      },
      {
        id: 'gift.printing',
        title: 'Card Printing & Presentation Envelopes',
        text: 'Under Print choose the batches, a design and the layout of the A4 sheet, and a Gift Envelope to match. Mark printed keeps them from being printed twice.',
      },
      {
        id: 'gift.management',
        title: 'POS Redemptions & Liability Ledger',
        text: 'What a bill does not use stays on the voucher, and Outstanding balance is what you owe on all of them. A refund gives nothing back to a voucher: use Adjust for that.',
      },
    ],
  },
  {
    id: 'shopfront',
    icon: 'shopfront',
    title: 'Shopfront (online store)',
    intro: 'The shopfront shows your products to anybody on the internet and takes their orders.',
    topics: [
      {
        id: 'shopfront',
        title: 'Shopfront & orders',
        text: 'An owner or admin opens the shop and names its link under Settings, and publishes its design in Live editor. Press Show under Products for what it offers. Under Orders, Confirm makes the bill and lowers the stock; Cancel takes both back.',
      },
    ],
  },
  {
    id: 'settings',
    icon: 'settings',
    title: 'Settings',
    intro:
      'The Settings page holds the startup page, how the till works, report options and AI keys. Most of what concerns the whole branch needs an owner or admin.',
    topics: [
      {
        id: 'settings',
        title: 'App settings & backup',
        text: 'The gear at the till, or More settings, opens the receipt’s text and logo, payment methods and the keypad. Local backup & restore saves this device’s data as a file.',
      },
    ],
  },
  {
    id: 'printers',
    icon: 'printerSettings',
    title: 'Printer settings',
    intro:
      'Each device chooses where its receipts and labels go: to a USB printer, a network printer, or the printer of another device in the branch.',
    topics: [
      {
        id: 'printers',
        title: 'Pairing printers',
        text: 'Add the printer in Printer Settings, choose it for receipts or labels and press Test print. Another device’s printer works only while somebody is signed in there.',
      },
    ],
  },
  {
    id: 'display',
    icon: 'customerDisplay',
    title: 'Customer Display',
    intro: 'A second screen, turned to the customer, shows the bill as it grows.',
    topics: [
      {
        id: 'display',
        title: 'Connect customer display',
        text: 'Open the Display tab of the full settings. A second monitor takes Open on second display. For a tablet, press Make discoverable here, then within two minutes Display on the tablet’s sign-in screen, and choose this till. Or press Show QR code and open that link on the tablet, while nobody is signed in there.',
        needsPage: 'customerDisplaySettings',
      },
    ],
  },
  {
    id: 'staff',
    icon: 'staff',
    title: 'Staff, employees & permissions',
    intro:
      'Staff are the accounts that sign in, each with a role and rights. Employees are the people who clock in, get paid and sell with a PIN.',
    topics: [
      {
        id: 'staff',
        title: 'Staff & permissions',
        text: 'Add Staff in Staff Management makes an account; it needs a network. A new member starts with nearly all rights, so open Permissions and take away what they should not have.',
      },
    ],
  },
  {
    id: 'offline',
    icon: 'offline_db',
    title: 'Offline mode & sync',
    intro:
      'Everything is saved on this device first and sent when the server can be reached, so selling goes on without a network. Until it is sent, no other device has it.',
    topics: [
      {
        id: 'offline',
        title: 'Sync & backups',
        text: 'The number on the connection sign in the header counts unsent changes; tap it to see them. If they cannot be sent, create a backup file in Settings and keep it safe: it is not encrypted.',
      },
    ],
  },
  {
    id: 'troubleshooting',
    icon: 'clearCache',
    title: 'Troubleshooting',
    intro:
      'Most troubles end without deleting anything. Never clear the browser’s data while changes are waiting: they exist only on this device.',
    topics: [
      {
        id: 'troubleshooting',
        title: 'Common fixes',
        text: 'A stuck screen: Refresh UI, under Refresh & Clear in the menu. A failed change: read its reason in Outbox & Sync, then Retry Failed. Missing data: check the branch, then Run Initial Sync. No receipt: Test print in Printer Settings.',
      },
    ],
  },
]
