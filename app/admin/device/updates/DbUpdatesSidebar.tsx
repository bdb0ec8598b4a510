/*
 * Shows a live list of the data that arrives from the server, newest first, with the state of the
 * WebSocket above it. Each `serverDataArrived` event goes through the intake, which drops quick
 * repeats, and what it lets through is put at the head of the list. Pausing ends the listening
 * itself, and clearing empties only the list, not the intake's memory.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { onAppEvent } from '../../../foundation/events'
import { webSocketService } from '../../../sync/realtime/webSocketService'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { box, cash, chart, note, receipt, refresh, user, wallet } from '../../../ui/controls/icons'
import { Dot, State, type Tone } from '../../../ui/controls/State'
import { List } from '../../../ui/lists/List'
import { usePage } from '../../../ui/page/usePage'
import { ageOf, createIntake, type DbUpdateEntry, withEntry } from './dbUpdates'

/**
 * The order matters, because the first word found in the entity wins: `product_stock` would get
 * the box, not the chart.
 */
const SYMBOLS = Object.entries({
  sale: wallet,
  product: box,
  stock: chart,
  held: cash,
  expense: receipt,
  user,
})
/**
 * Other actions find nothing here and are shown without a tone.
 */
const TONES: Partial<Record<string, Tone>> = { create: 'good', update: 'info', delete: 'bad' }

export function DbUpdatesSidebar() {
  const [entries, setEntries] = useState<DbUpdateEntry[]>([])
  const [isPaused, setPaused] = useState(false)
  // Passed as an initializer, so React keeps one intake, with its memory of recent arrivals,
  // through every later render. Calling it in the body would forget them each time.
  const [take] = useState(createIntake)
  // The snapshot is a plain boolean, so a status change that leaves the connection as it was
  // causes no render.
  const isConnected = useSyncExternalStore(
    webSocketService.onStatusChange,
    () => webSocketService.getStatus().connected,
  )
  usePage({ title: 'DB Updates', subtitle: `${entries.length} in the list` })

  useEffect(() => {
    // Nothing listens during a pause. What arrives meanwhile is not kept for later and will be
    // absent after Resume.
    if (isPaused) return
    return onAppEvent('serverDataArrived', arrival => {
      // `take` changes the intake's memory, so it stays outside the state updater. React may run
      // an updater twice, and the second run would see a repeat.
      const entry = take(arrival, Date.now())
      if (entry) setEntries(former => withEntry(former, entry))
    })
  }, [isPaused, take])

  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <p role="status" className="flex flex-1 items-center gap-2 text-sm">
          <Dot tone={isConnected ? 'good' : 'bad'} />
          {isConnected ? 'WebSocket connected' : 'WebSocket disconnected'}
        </p>
        <Button variant={isPaused ? 'primary' : 'quiet'} onClick={() => setPaused(!isPaused)}>
          {isPaused ? 'Resume' : 'Pause'}
        </Button>
        <Button variant="quiet" onClick={() => setEntries([])}>
          Clear
        </Button>
      </div>
      <div className="overflow-clip rounded-card bg-surface">
        <List
          items={entries}
          getKey={entry => entry.id}
          renderItem={entry => <Entry {...entry} />}
          empty={{
            icon: refresh,
            title: 'Waiting for sync updates…',
            text: 'Initial downloads and live updates appear here. Each batch shows how its data arrived.',
          }}
        />
      </div>
    </div>
  )
}

/**
 * The age is worked out while rendering and no timer renews it, so it moves on only when the row
 * renders again.
 */
function Entry({ entity, action, entity_id, data, transport, arrivedAt }: DbUpdateEntry) {
  // The word may stand anywhere in the entity: `sale_items` gets the wallet, while `customers`
  // matches none and falls back to the note.
  const [, symbol = note] = SYMBOLS.find(([word]) => entity.toLowerCase().includes(word)) ?? []
  return (
    <div className="border-b border-line/55 px-4 py-3">
      <p className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <Icon of={symbol} className="text-muted" />
        <span className="font-semibold">{entity}</span>
        <State tone={TONES[action.toLowerCase()]}>{action}</State>
        <span className="flex-1 text-sm text-muted">#{entity_id ?? '—'}</span>
        <span className="text-sm text-muted">
          {transport === 'http_brotli' ? 'HTTP · Brotli' : 'WebSocket'} · {ageOf(arrivedAt, Date.now())}
        </span>
      </p>
      {data && Object.keys(data).length > 0 && (
        <details className="mt-1 text-sm text-muted">
          <summary className="cursor-pointer">View data</summary>
          <pre className="whitespace-pre-wrap [overflow-wrap:anywhere]">{JSON.stringify(data, null, 2)}</pre>
        </details>
      )}
    </div>
  )
}
