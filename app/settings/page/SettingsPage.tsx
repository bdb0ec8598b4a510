/*
 * Lists the settings entries and shows a chosen panel in place of that list. Which panel is open
 * comes from the page's parameters, so opening one is a navigation and closing it goes back. Which
 * section is unfolded is local state. The kind of an entry is told by the property it carries, and
 * that decides between a folding card and a link.
 */
import { Suspense, useEffect, useEffectEvent, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import type { SurfaceAppearance } from '../../foundation/shells/nativeDevice'
import { Button } from '../../ui/controls/Button'
import { Card, CardLink } from '../../ui/controls/Card'
import { openLayer } from '../../ui/layers/layers'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { usePage } from '../../ui/page/usePage'
import { ENTRIES, type PanelEntry } from './entries'

/** The everyday settings of the device, the branch and the person, one section open at a time. */
export function SettingsPage({ appearance }: { appearance: SurfaceAppearance }) {
  const { params, openPage, goBack } = usePage()
  const rights = usePermissions()
  // A single id rather than a flag per card, so unfolding one section folds the one before.
  const [openId, setOpenId] = useState<string | null>(null)
  const shown = ENTRIES.find(({ id }) => id === params.settingsPanel)
  // An unknown id, or one belonging to a section or a link, gives null here, and the list stays in
  // view.
  const panel = shown && 'Panel' in shown ? shown : null
  // The list is hidden behind an open panel, not removed, so sections keep their state and the
  // unfolded one is still unfolded on return. An entry without `isShown` is listed for everybody.
  return (
    <div className="mx-auto w-full max-w-180">
      {panel && <OpenPanel entry={panel} onClose={goBack} />}
      <div hidden={panel !== null} className="grid grid-cols-1 gap-2">
        {ENTRIES.filter(({ isShown }) => isShown?.(rights) ?? true).map(entry => {
          const { id, title } = entry
          const icon = <PageIcon name={entry.icon} size={22} />
          if ('Section' in entry) {
            // Folding the open card sets null, which leaves all of them folded.
            const toggle = (isOpen: boolean) => setOpenId(isOpen ? id : null)
            return (
              <Card
                key={id}
                collapsible
                keepsBody
                {...{ title, icon }}
                open={openId === id}
                onOpenChange={toggle}
              >
                <entry.Section />
              </Card>
            )
          }
          // A link runs its own action. What remains at this point is a panel, which opens by
          // putting its id into the page's parameters.
          const open = () =>
            'open' in entry
              ? entry.open({ openPage, appearance })
              : openPage('settings', { settingsPanel: id })
          return <CardLink key={id} {...{ title, icon }} onClick={open} />
        })}
      </div>
    </div>
  )
}

function OpenPanel({ entry, onClose }: { entry: PanelEntry; onClose: () => void }) {
  // Lets Escape call the latest `onClose` while the effect below runs once per mount. With
  // `onClose` as a dependency, the layer would be closed and opened again whenever the callback
  // changed, and could lose its place among other layers.
  const onEscape = useEffectEvent(onClose)
  // The value `openLayer` returns is handed to React as the cleanup, so the layer ends with the
  // panel.
  useEffect(() => openLayer({ onEscape: () => onEscape() }), [])
  return (
    <section className="grid grid-cols-1 gap-3">
      <header className="flex items-center gap-2.5">
        <PageIcon name={entry.icon} size={22} />
        <h2 className="min-w-0 flex-1 font-semibold">{entry.title}</h2>
        <Button variant="quiet" autoFocus onClick={onClose}>
          Close
        </Button>
      </header>
      <Suspense fallback={<p className="text-muted">{entry.loadingText}</p>}>
        <entry.Panel />
      </Suspense>
    </section>
  )
}
