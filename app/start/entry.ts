import { isCustomerDisplayMode } from '../foundation/displayMode'
import { migrateGeneralSettings } from '../foundation/generalSettings'
import { installSqlEngine, isNativeSqliteStorage } from '../foundation/indexedDb'
import { installShellBridge } from '../foundation/shells/install'
import { acquireDesktopWindowSlot } from './desktop/windowSlot'
import { reportLoadFailure } from './loadFailure'
import { type Program, programFor } from './program'

const loadCashier = () => acquireDesktopWindowSlot().then(() => import('./cashier'))

async function prepareStorage(): Promise<void> {
  if (isNativeSqliteStorage())
    installSqlEngine((await import('../storage/database/sql/factory')).createSqlFactory)
}

/** The code of a program is fetched when its address is opened. Addresses without a program of their own open the till. */
const programs: Partial<Record<Program, () => Promise<unknown>>> = {
  addresses: () => import('./addresses'),
  consent: () => import('./consent'),
  display: () => import('./display'),
  shop: () => import('../shop/main'),
}

/** The next start shows this theme before any setting can be read, see public/first.js. */
function rememberTheme(): void {
  const { documentElement: root, body } = document
  const observer = new MutationObserver(() => {
    try {
      // The body wears the theme of the person, where he has chosen one.
      localStorage.setItem('tavro_last_theme', body.dataset.theme ?? root.dataset.theme ?? 'dark')
    } catch {
      // The next start is dark.
    }
  })
  for (const element of [root, body]) observer.observe(element, { attributeFilter: ['data-theme'] })
}

migrateGeneralSettings()
installShellBridge()

const program = programFor(location, import.meta.env.BASE_URL, isCustomerDisplayMode())
// A shop wears its owner's colours, which are not those of a till on the same device.
if (program !== 'shop') rememberTheme()
const load = programs[program] ?? loadCashier
prepareStorage().then(load).catch(reportLoadFailure)
