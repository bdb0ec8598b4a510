import { Tabs as Base } from '@base-ui/react/tabs'
import type { ReactNode } from 'react'

interface Tab<Id> {
  id: Id
  label: ReactNode
  disabled?: boolean
}

interface TabsProps<Id> {
  /** Spoken name of the row of tabs. */
  label: string
  tabs: readonly Tab<Id>[]
  value: Id
  onChange: (id: Id) => void
  /** What the chosen tab shows. */
  children: ReactNode
}

export function Tabs<Id extends string>({ label, tabs, value, onChange, children }: TabsProps<Id>) {
  return (
    <Base.Root value={value} onValueChange={next => onChange(next)}>
      <Base.List className="ui-tabs" aria-label={label} activateOnFocus>
        {tabs.map(tab => (
          <Base.Tab
            key={tab.id}
            value={tab.id}
            disabled={tab.disabled}
            className="ui-tab"
            // So that a mouse reaches those beyond the edge, one after the other.
            onFocus={event => event.currentTarget.scrollIntoView({ block: 'nearest', inline: 'center' })}
          >
            {tab.label}
          </Base.Tab>
        ))}
      </Base.List>
      <Base.Panel value={value} className="outline-none">
        {children}
      </Base.Panel>
    </Base.Root>
  )
}
