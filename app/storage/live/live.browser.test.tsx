/*
 * Follows writes to the local database from the commit to the list on the screen. The first tests
 * collect what `onStored` tells the writer's own window and what is posted to the others. A long
 * download then shows how `followStored` gathers commits into few reads, and the last tests render
 * `Names`, a small list on `useLive`, through failure, retry, loading and outdated answers.
 * Followers, the spy and the coming source would outlive a test, so `onTestFinished` undoes them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { emitAppEvent } from '../../foundation/events'
import { List, ListRow } from '../../ui/lists/List'
import { show } from '../../ui/testing'
import { row } from '../commits/testing'
import { bulkUpsert } from '../database/bulk'
import { type WriteTransaction, writeTogether } from '../database/writeTogether'
import { withoutOfflineDB } from '../testing'
import { clearOfflineDB } from '../upkeep/clearing'
import type { StoredChanges } from './changes'
import { followStored } from './followStored'
import { onStored } from './onStored'
import { useLive } from './useLive'
import { setComingSource } from './useRecordsComing'

beforeEach(withoutOfflineDB)

/**
 * The transaction covers these three stores only: `objectStore` throws for any other, so a case
 * that writes elsewhere needs its store here.
 */
const write = (work: (tx: WriteTransaction) => unknown) => writeTogether(['tables', 'products', 'meta'], work)
const storeSupplier = (id: number) => write(tx => tx.put('tables', row('suppliers', id)))
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Gathers what this window is told directly. A BroadcastChannel does not receive its own messages,
 * so the posts for other windows add nothing here.
 */
function listen(): StoredChanges[] {
  const heard: StoredChanges[] = []
  onTestFinished(onStored(['suppliers', 'products', 'pos_v3_payment_methods'], one => heard.push(one)))
  return heard
}

test.each<[string, (tx: WriteTransaction) => unknown, StoredChanges[]]>([
  ['a record', tx => tx.put('tables', row('suppliers', 1)), [{ suppliers: ['suppliers:1'] }]],
  ['a deletion', tx => tx.delete('products', 'product:4'), [{ products: ['product:4'] }]],
  [
    'a short key',
    tx => tx.delete('tables', 'payment_method:2'),
    [{ pos_v3_payment_methods: ['payment_method:2'] }],
  ],
  ['a cleared store', tx => tx.clear('products'), [{ products: 'all' }]],
  ['another kind', tx => tx.put('tables', row('customers', 1)), []],
  ['a note of the device', tx => tx.put('meta', { key: 'a' }), []],
])('what is told before the writer goes on: %s', async (_case, work, told) => {
  const heard = listen()
  await write(work)
  // No polling is needed, since `writeTogether` calls the listeners before it resolves.
  expect(heard).toEqual(told)
})

test('a failed write is not told, a failing listener is no failed write, and clearing concerns all', async () => {
  const heard = listen()
  // The throw comes before `announceCommit`, so neither this window nor another hears of the row.
  const failing = write(tx => {
    tx.put('tables', row('suppliers', 1))
    throw new Error('No')
  })
  await expect(failing).rejects.toThrow('No')
  expect(heard).toEqual([])

  onTestFinished(onStored(['suppliers'], () => JSON.parse('')))
  await clearOfflineDB()
  expect(heard).toMatchObject([{ suppliers: 'all', products: 'all' }])
})

test('other windows hear of a write before its end: its window may be closed in that moment', async () => {
  await storeSupplier(1)
  const told = vi.spyOn(BroadcastChannel.prototype, 'postMessage')
  onTestFinished(() => told.mockRestore())
  // The key exists already, so `add` fails, but only after `work` has returned and
  // `announceCommit` has posted. `announceStored` is then never reached, which leaves one post
  // instead of the two of a successful write.
  const failing = write(tx => void tx.add('tables', row('suppliers', 1)))
  await expect(failing).rejects.toThrow()
  expect(told.mock.calls).toEqual([[{ suppliers: ['suppliers:1'] }]])
})

test('a download in many portions is read a few times, the last of them at its end', async () => {
  let stored = 0
  const seen: number[] = []
  onTestFinished(followStored(['customers'], () => seen.push(stored)))
  // Each of the 25 portions has 50 customers and 150 sale items. `isPortion` counts kinds that
  // nobody follows too, so together they reach 200 and the longer waits of `DOWNLOAD` apply.
  for (; stored < 5_000; stored += 200) {
    await bulkUpsert(
      'tables',
      Array.from({ length: 200 }, (_, i) => row(i % 4 ? 'sale_items' : 'customers', stored + i + 1)),
    )
  }
  await expect.poll(() => seen.at(-1), { timeout: 5_000 }).toBe(5_000)
  expect(seen.length).toBeLessThan(10)
})

function Names({ read, asked }: { read: () => Promise<string[]>; asked?: string }) {
  const { data = [], forms } = useLive(['suppliers'], read, asked)
  const empty = { title: 'Nobody' }
  return (
    <List
      {...forms}
      items={data}
      getKey={String}
      empty={empty}
      renderItem={name => <ListRow title={name} />}
    />
  )
}

test('a list shows its failure, tries again and follows commits', async () => {
  // A plain error, unlike a `Refusal`, is shown as the general text of `useLive`, not with its own
  // message.
  const read = vi.fn<() => Promise<string[]>>().mockRejectedValue(new Error('Broken'))
  show(<Names read={read} />)
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be read')
  read.mockResolvedValue([])
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByText('Nobody')).toBeVisible()
  read.mockResolvedValue(['Perera'])
  await storeSupplier(1)
  await expect.element(page.getByText('Perera')).toBeVisible()
})

test('while the first download of a device goes on, an empty list says nothing of "none"', async () => {
  // The database is held up at first.
  const ask = vi
    .fn<() => Promise<boolean>>()
    .mockRejectedValueOnce(new Error('Blocked'))
    .mockResolvedValue(true)
  setComingSource(ask)
  onTestFinished(() => setComingSource(async () => false))
  show(<Names read={async () => []} />)
  await expect.element(page.getByText('Nobody')).toBeVisible()
  await expect.element(page.getByRole('status'), { timeout: 5_000 }).toHaveTextContent('Loading')
  await expect.element(page.getByText('Nobody')).not.toBeInTheDocument()
})

test.each(['question', 'branch'])(
  'nothing of the former %s is shown, not even a late answer',
  async change => {
    const answers: ((names: string[]) => void)[] = []
    const read = () => new Promise<string[]>(resolve => answers.push(resolve))
    const draw = show(<Names read={read} asked="May" />)
    const nextRead = async () => {
      await expect.poll(() => answers.length).toBeGreaterThan(0)
      // Takes out every waiting resolver and returns the newest, so the next call waits for a read
      // that began later.
      return answers.splice(0).at(-1)
    }
    const first = await nextRead()
    first?.(['Former'])
    await storeSupplier(1)
    // This read stays unanswered until the question or branch has changed and the present answer
    // is in.
    const late = await nextRead()

    if (change === 'branch') emitAppEvent('scopeChanged')
    else draw(<Names read={read} asked="June" />)
    await expect.element(page.getByRole('status')).toHaveTextContent('Loading')
    const present = await nextRead()
    present?.(['Present'])
    late?.(['Late'])
    // Gives the late answer time to replace the present one, which would make the next check fail.
    await pause(50)
    await expect.element(page.getByText('Present')).toBeVisible()
  },
)
