/*
 * Lets an administrator look into Redis in three steps, each in its own pane: a group of keys by
 * prefix, a key of that group, and the value of that key. Each choice is state from which the next
 * request's address is built, and a null address means there is nothing to ask yet. Keys come in
 * pages by cursor, and the pages already read are carried along in the choice, so the list grows
 * as more are loaded.
 */
import { type ReactNode, useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { refresh } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { Dialog } from '../../../ui/layers/Dialog'
import { Code, Note, PickButton } from '../parts'
import { useConsole, withQuery } from '../requests'

const PATH = '/api/v1/logs/redis'
/**
 * The limit sent with each request for keys, not a limit on the list, which grows with further
 * pages.
 */
const PAGE_SIZE = 120

/**
 * Prefix and cursor together decide the request, so they change in one step with the keys gathered
 * so far. Separate states could pair a new prefix with an old cursor.
 */
interface Choice {
  prefix: string
  cursor: number
  /** The keys of the pages before this cursor. */
  earlier: string[]
}

export function RedisBrowser({ onClose }: { onClose: () => void }) {
  const [choice, setChoice] = useState<Choice | null>(null)
  const [key, setKey] = useState<string | null>(null)
  const groups = useConsole<{ groups: { prefix: string; approx_keys: number }[] }>(`${PATH}/key-groups`)
  const page = useConsole<{ keys: string[]; cursor: number; done: boolean }>(
    choice && withQuery(`${PATH}/keys`, { prefix: choice.prefix, cursor: choice.cursor, limit: PAGE_SIZE }),
  )
  // Compared with null and not by truth, since an empty string is a valid Redis key. The encoding
  // keeps characters such as & or # in a key from breaking the address.
  const value = useConsole(key === null ? null : `${PATH}/value?key=${encodeURIComponent(key)}`)
  // Pages may overlap: earlier keys a, b and a page with b, c give a, b, c. Dropping the repeats
  // also matters because each key serves as the React key of its button. While the next page
  // loads, the earlier ones stay listed.
  const keys = [...new Set([...(choice?.earlier ?? []), ...(page.data?.keys ?? [])])]

  function choose(prefix: string) {
    // Picking the open group again would otherwise throw away the pages read so far and begin at
    // cursor 0.
    if (prefix === choice?.prefix) return
    setChoice({ prefix, cursor: 0, earlier: [] })
    // The open key belongs to the former group, so its value must not stay beside the new list.
    setKey(null)
  }

  // With a page at hand, its cursor becomes the next one and all keys listed so far become the
  // earlier ones; if the answer held cursor 57, the next request asks from 57. Without a page, as
  // after a failed request, the same cursor is asked again, so no keys are passed over.
  function loadMore() {
    if (choice && page.data) setChoice({ ...choice, cursor: page.data.cursor, earlier: keys })
    else page.reload()
  }

  return (
    <Dialog title="Redis browser" size="lg" onClose={onClose}>
      <div className="grid grid-cols-1 gap-3">
        <div className="flex items-center justify-between gap-3">
          <Note>
            Prefixes are sampled from Redis (not every key). Open a group, then a key — loads on demand only.
          </Note>
          <Button variant="quiet" size="sm" className="shrink-0" onClick={groups.reload}>
            <Icon of={refresh} size={14} /> Groups
          </Button>
        </div>
        <Message isFault>{page.error || groups.error}</Message>
        <div className="grid grid-cols-1 gap-4 sm:grid-cols-3">
          <Pane title="By prefix">
            <Note>{groups.isLoading && 'Loading…'}</Note>
            {groups.data?.groups.map(({ prefix, approx_keys }) => (
              <PickButton key={prefix} isPicked={prefix === choice?.prefix} onClick={() => choose(prefix)}>
                {prefix === '__other__' ? '(no colon)' : prefix}{' '}
                <span className="text-muted">~{approx_keys}</span>
              </PickButton>
            ))}
          </Pane>
          <Pane title="Keys">
            <Note>
              {!choice ? 'Select a prefix' : keys.length === 0 && !page.isLoading && 'No keys in this page'}
            </Note>
            {keys.map(one => (
              <PickButton key={one} isPicked={one === key} onClick={() => setKey(one)}>
                <span className="font-mono text-xs">{one}</span>
              </PickButton>
            ))}
            <Note>{page.isLoading && 'Loading…'}</Note>
            {choice && !page.data?.done && (keys.length > 0 || page.data) && (
              <Button variant="quiet" size="sm" block disabled={page.isLoading} onClick={loadMore}>
                Load more keys
              </Button>
            )}
          </Pane>
          <Pane title="Value">
            <Note>{key === null ? 'Select a key' : value.isLoading && 'Loading…'}</Note>
            <Message isFault>{value.error}</Message>
            {value.data !== undefined && <Code>{JSON.stringify(value.data, null, 2)}</Code>}
          </Pane>
        </div>
      </div>
    </Dialog>
  )
}

/**
 * Each pane scrolls by itself, so a long list of keys doesn't push the value out of sight. From
 * the sm width on the height is fixed, which keeps the three level while their content loads.
 */
const Pane = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <h3 className="mb-2 font-semibold">{title}</h3>
    <div className="max-h-80 overflow-auto sm:h-80">{children}</div>
  </section>
)
