/*
 * Compares the IndexedDB that is built on the shell's SQLite with the browser's own. `open` makes
 * the same stores through either factory, and `play` puts the same seeded questions to both, so
 * that their answers can be laid side by side. The other tests look at what a comparison can't
 * reach: a page that dies amid a transaction, the takeover of the browser's copy, values stored in
 * parts, and the text form of keys. Each of them opens a SQLite of its own in memory, and a new
 * factory over the same one plays the part of the next page.
 */
import initSqlJs from 'sql.js'
import wasm from 'sql.js/dist/sql-wasm-browser.wasm?url'
import { expect, test } from 'vitest'
import type { SqlCall } from '../../app/foundation/shells/contract'
import { allOrNothing, answer } from '../../app/storage/database/requests'
import { createSqlFactory } from '../../app/storage/database/sql/factory'
import { encodeKey } from '../../app/storage/database/sql/keys'
import { openShellSqlite } from './sqlite'

const sqlJs = await initSqlJs({ locateFile: () => wasm })
const STORES = ['goods', 'notes']

function open(factory: IDBFactory, name: string, version = 1): Promise<IDBDatabase> {
  const opening = factory.open(name, version)
  opening.onupgradeneeded = ({ oldVersion }) => {
    // A new database reports 0 as its old version and gets all stores; a later version only adds
    // one index over the existing records.
    if (oldVersion) return void opening.transaction?.objectStore('goods').createIndex('later', 'size')
    const goods = opening.result.createObjectStore('goods', { keyPath: 'id' })
    goods.createIndex('size', 'size')
    goods.createIndex('pair', ['kind', 'size'])
    goods.createIndex('tags', 'tags', { multiEntry: true })
    goods.createIndex('code', 'code', { unique: true })
    opening.result.createObjectStore('notes', { autoIncrement: true })
  }
  return answer(opening)
}

/**
 * `work` may leave its requests without waiting for them, as the cut-off test does with its 300
 * puts.
 */
function inStore<T>(db: IDBDatabase, name: string, work: (store: IDBObjectStore) => T | Promise<T>) {
  const transaction = db.transaction(name, 'readwrite')
  return allOrNothing(transaction, () => work(transaction.objectStore(name)))
}

const all = (db: IDBDatabase, name: string) => inStore(db, name, store => answer(store.getAll()))

/** Everything that a database answers to the questions of this seed. */
async function play(db: IDBDatabase, seed: number): Promise<unknown[]> {
  // `Math.imul` keeps the product exact to 32 bits, and the shift drops the low bits, which repeat
  // soonest in such a generator. With seed 1 the first step gives 1,103,527,590, shifted
  // 4,310,654, so `below(5)` is 4 and the first transaction sets out to ask five questions. The
  // answers steer the draws too, for instance by the length of a walk: after one difference the
  // later questions may differ as well, so the first mismatch is the one to study.
  let state = seed
  const below = (limit: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0
    return (state >>> 8) % limit
  }
  const oneOf = <T>(...choices: T[]) => choices[below(choices.length)] as T // never beyond the end
  // All choices are worked out before one is picked, so every key uses up seven numbers, whichever
  // kind it becomes. The kinds are mixed because IndexedDB orders them against each other. The
  // negative ones run from -1 to -3 in quarters.
  const key = (): IDBValidKey =>
    oneOf<IDBValidKey>(below(300), -below(9) / 4 - 1, `é${below(300)}`, new Date(below(9)), [
      oneOf('a', ''),
      below(9),
    ])
  const range = () => {
    // `IDBKeyRange.bound` throws if the lower key is above the upper one, or if both are equal and
    // a side is open. Hence the sorting, and `isOpen` is false for equal keys.
    const [lower, upper] = [key(), key()].sort((one, other) => indexedDB.cmp(one, other))
    const isOpen = () => indexedDB.cmp(lower, upper) < 0 && below(2) === 0
    const between = IDBKeyRange.bound(lower, upper, isOpen(), isOpen())
    return oneOf(null, null, IDBKeyRange.only(below(3)), IDBKeyRange.lowerBound(lower, isOpen()), between)
  }
  // Mixes in what an index must leave out: `undefined`, `null` and `true` are no keys, and a
  // repeated tag counts once per record. A `code` is set in about one record of sixty, from twelve
  // values, so that the unique index can be violated without spoiling most transactions.
  const good = (id = key()) => ({
    id,
    kind: oneOf('a', '', undefined),
    size: oneOf(0, 0, 1, below(9), key(), null),
    tags: [below(3), below(3), oneOf<unknown>(true, 'é1')],
    code: below(60) ? undefined : below(12),
  })

  const said: unknown[] = []
  async function walk(store: IDBObjectStore, source: IDBObjectStore | IDBIndex) {
    const direction = oneOf<IDBCursorDirection>('next', 'prev', 'nextunique', 'prevunique')
    const request = source.openCursor(range(), direction)
    // One request serves the whole walk: it succeeds again after each step, so it is awaited anew
    // every time.
    for (let left = oneOf(5, 300), cursor = await answer(request); cursor && left; left--) {
      said.push([direction, cursor.key, cursor.primaryKey, cursor.value])
      const [deed, target] = [below(40), key()]
      if (deed === 0) cursor.delete()
      // The record keeps its primary key, as a cursor's `update` refuses to change it.
      if (deed === 1) cursor.update(good(cursor.primaryKey))
      if (deed === 2) store.put(good())
      // `continue` throws for a target that doesn't lie strictly ahead in the cursor's direction,
      // so others are replaced by a plain step.
      const isAhead = indexedDB.cmp(target, cursor.key) === (direction.startsWith('next') ? 1 : -1)
      if (deed === 3) cursor.advance(oneOf(2, 3, 140))
      else cursor.continue(deed === 4 && isAhead ? target : undefined)
      cursor = await answer(request)
    }
  }

  async function ask(transaction: IDBTransaction) {
    const store = transaction.objectStore('goods')
    const source = oneOf<IDBObjectStore | IDBIndex>(
      store,
      ...['size', 'pair', 'tags'].map(name => store.index(name)),
    )
    const from = below(300)
    // The choices are functions, so only the picked one does anything. Walks stand there twice to
    // come up more often. A note's explicit key can be a fraction: 12.5 moves a lower key
    // generator on, so that its next key is 13.
    const question = oneOf<() => Promise<unknown>>(
      () =>
        Promise.all(
          Array.from({ length: oneOf(1, 150) }, () => answer(store.put({ ...good(), code: null }))),
        ),
      () => answer(store.put(good())),
      () => answer(store.add(good())),
      () => answer(store.delete(oneOf<IDBValidKey | IDBKeyRange>(key(), IDBKeyRange.bound(from, from + 20)))),
      () => answer(transaction.objectStore('notes').add(from, oneOf(undefined, undefined, from + 0.5))),
      () => answer(source.get(range() ?? key())),
      () => answer(source.count(range() ?? undefined)),
      () => answer(source.getAll(range(), oneOf(undefined, 3, 128, 200))),
      () => answer(source.getAllKeys(range())),
      () => walk(store, source),
      () => walk(store, source),
    )
    said.push(await question())
  }

  for (let round = 0; round < 60; round++) {
    const transaction = db.transaction(STORES, 'readwrite')
    const work = async () => {
      for (let left = 1 + below(5); left; left--) await ask(transaction)
      // Gives up after the questions are answered, in about one of six rounds, so that the
      // rollback of finished work is compared too.
      if (below(6) === 0) throw new RangeError('Changed my mind')
    }
    // Only the name of an error is kept, since the wording may differ between the two engines.
    said.push(await allOrNothing(transaction, work).catch(error => error.name))
  }
  return [...said, await all(db, 'goods'), await all(db, 'notes')]
}

test.each([1, 2, 3])('random work gets the same answers as from the browser: seed %i', async seed => {
  const name = `TavroTestRandom${seed}`
  const own = await open(indexedDB, name)
  const expected = await play(own, seed)
  own.close()
  const answers = await play(await open(createSqlFactory(openShellSqlite(sqlJs)), name), seed)
  for (const [at, one] of expected.entries()) expect(answers[at], `answer ${at}`).toEqual(one)
})

test('a transaction that is cut off at any call leaves nothing behind, and the next page goes on', async () => {
  const shell = openShellSqlite(sqlJs)
  for (let cutAt = 0, isStored = false; !isStored; cutAt++) {
    let callsLeft = Number.POSITIVE_INFINITY
    // Lets `callsLeft` calls through and rejects the rest. Opening is unlimited; the limit is set
    // just before the transaction.
    const dying: SqlCall = request => (callsLeft-- > 0 ? shell(request) : Promise.reject(new Error('Gone')))
    const db = await open(createSqlFactory(dying), 'TavroTestCut')
    callsLeft = cutAt
    isStored = await inStore(db, 'goods', store => {
      for (let id = 0; id < 300; id++) store.put({ id, size: id })
      return true
    }).catch(() => false)
    // The SQLite is as the cut-off page left it, perhaps in the middle of a transaction. The new
    // factory must find all 300 records or none. The loop ends with the first limit that lets the
    // transaction finish.
    const next = await open(createSqlFactory(shell), 'TavroTestCut')
    expect(await all(next, 'goods')).toHaveLength(isStored ? 300 : 0)
  }
})

test("the browser's copy is taken over once, with its key generator, and can be upgraded", async () => {
  const name = 'TavroTestTakeOver'
  const own = await open(indexedDB, name)
  await inStore(own, 'goods', store => Array.from({ length: 300 }, (_, id) => store.put({ id, size: id })))
  // The notes get keys 1 and 2, and 2 is deleted again. The next key must still be 3, which can't
  // be told from the records, only from the generator.
  await inStore(own, 'notes', store => [store.add('kept'), store.add('sent'), store.delete(2)])

  const factory = createSqlFactory(openShellSqlite(sqlJs), indexedDB)
  const db = await open(factory, name, 2)
  expect(await inStore(db, 'goods', store => answer(store.index('later').count()))).toBe(300)
  expect(await inStore(db, 'notes', store => answer(store.add('new')))).toBe(3)
  // The addition went to SQLite alone; the browser's copy is unchanged.
  expect(await all(own, 'notes')).toEqual(['kept'])
  await expect(open(factory, name, 1)).rejects.toThrow('Invalid database version')
  expect(() => factory.open('POSAuthDB')).toThrow('Only TAVRO Test databases may use native storage')

  await answer(factory.deleteDatabase(name))
  await expect(inStore(db, 'notes', store => store.add('late'))).rejects.toThrow('connection is closed')
  // The browser still holds 'kept', but a deleted database comes back empty: the copy is not taken
  // a second time.
  expect(await all(await open(factory, name), 'notes')).toEqual([])
  own.close()
})

test('long and binary values come back whole, and a missing part is noticed', async () => {
  const shell = openShellSqlite(sqlJs)
  const run = (sql: string, ...params: string[]) => shell({ action: 'batch', statements: [{ sql, params }] })
  const db = await open(createSqlFactory(shell), 'TavroTestValues')
  // Each face takes two UTF-16 units. The leading dash shifts them by one, so a cut at any fixed
  // place inside both texts splits a face in one of them.
  const faces = '😀'.repeat(400_000)
  // Plain JSON would lose or refuse these.
  const odd = [Number.NaN, 7n, undefined, new Date(5), new Map([[1, new Set(['\0'])]]), new Int16Array([-2])]
  const values = [faces, `-${faces}`, odd]
  await inStore(db, 'notes', store => [...values, new File(['tea'], 'a.txt')].map(value => store.add(value)))
  const stored = await all(db, 'notes')
  expect(stored.slice(0, 3)).toEqual(values)
  expect([stored[3].name, await stored[3].text()]).toEqual(['a.txt', 'tea'])

  // As an earlier version stored it: in one piece.
  await run('UPDATE n_records SET data = ? WHERE pk = ?', JSON.stringify(['v', faces]), encodeKey(3))
  await run("DELETE FROM n_migrations WHERE name LIKE '@%'")
  // With those entries gone, the new factory treats the database as an old one and splits the long
  // value. The next deletion relies on that, as it removes part 3 of it.
  await createSqlFactory(shell).databases()
  expect((await all(db, 'notes'))[2]).toBe(faces)
  await run('DELETE FROM n_chunks WHERE part = 3 AND pk = ?', encodeKey(3))
  await expect(all(db, 'notes')).rejects.toThrow('Native payload is incomplete')
})

// A digit for the type comes first, then the content, then '!', which sorts before every hex
// digit, so 'ab' comes before 'abc'. Numbers are the 64 bits of a double, with the sign bit
// flipped from zero up and all bits flipped below: 5 is 4014… and becomes c014…, -1 is bff0… and
// becomes 400f…. Thus the text sorts as the numbers do, and -0 shares the form of 0. An array
// wraps the forms of its members.
test.each([
  [-0, '18000000000000000!'],
  [-1, '1400fffffffffffff!'],
  ['ab', '300610062!'],
  [['sales', 5], '5300730061006c00650073!1c014000000000000!!'],
])('the stored form of the key %j', (key, stored) => expect(encodeKey(key)).toBe(stored))
