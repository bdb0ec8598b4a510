/*
 * Shows the settings as a dialog with tabs, with the actions for the whole app in its footer. The
 * tabs visited are kept in order, and the last one decides which panel is seen. Panels that keep
 * edits stay mounted but hidden after a change of tab, while the others are dropped and start
 * afresh.
 */
import { Suspense, useState } from 'react'
import { usePermissions } from '../auth/permissions'
import { Icon } from '../ui/controls/Icon'
import { Tabs } from '../ui/controls/Tabs'
import { Dialog } from '../ui/layers/Dialog'
import { leaveDialog } from '../ui/layers/unsavedWork'
import { ApplicationActions } from './ApplicationActions'
import { DEFAULT_SETTINGS_TAB, SETTINGS_TABS } from './tabs'

const BAR = SETTINGS_TABS.map(({ id, icon, label }) => ({
  id,
  label: (
    <span className="flex items-center gap-2">
      <Icon of={icon} size={16} />
      {label}
    </span>
  ),
}))

/** Its host draws it only while it is open, so that every opening starts afresh. */
export function SettingsModal({
  tab = DEFAULT_SETTINGS_TAB,
  onClose,
}: {
  /**
   * Any string may come in; one that names no listed tab opens the default.
   */
  tab?: string
  onClose: () => void
}) {
  /** The last one is shown. */
  const [visited, setVisited] = useState([tab])
  const rights = usePermissions()
  // A tab without isShown is open to everybody.
  const isListed = (tabId?: string) =>
    SETTINGS_TABS.some(({ id, isShown }) => id === tabId && (isShown?.(rights) ?? true))
  // Going back to a tab moves it to the end: from [a, b], choosing a gives [b, a].
  const chosen = visited.at(-1)
  const activeTab = chosen && isListed(chosen) ? chosen : DEFAULT_SETTINGS_TAB
  const drawn = SETTINGS_TABS.filter(
    ({ id, keepsEdits }) => id === activeTab || (keepsEdits && visited.includes(id)),
  )
  return (
    <Dialog
      title="Settings"
      size="full"
      focusesClose
      onClose={() => leaveDialog(onClose)}
      footer={<ApplicationActions />}
    >
      <Tabs
        label="Settings"
        tabs={BAR.filter(({ id }) => isListed(id))}
        value={activeTab}
        onChange={next => setVisited([...visited.filter(id => id !== next), next])}
      >
        {drawn.map(({ id, Panel }) => (
          <div key={id} hidden={id !== activeTab}>
            <Suspense fallback={<p className="text-muted">Loading…</p>}>
              <Panel onClose={onClose} />
            </Suspense>
          </div>
        ))}
      </Tabs>
    </Dialog>
  )
}
