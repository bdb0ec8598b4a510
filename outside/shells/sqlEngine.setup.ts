import initSqlJs from 'sql.js'
import wasm from 'sql.js/dist/sql-wasm-browser.wasm?url'
import { getIndexedDBFactory, installSqlEngine } from '../../app/foundation/indexedDb'
import { IDB_NAMES } from '../../app/foundation/slot'
import { NativeSqliteDatabase } from '../../app/storage/database/sql/database'
import { createSqlFactory } from '../../app/storage/database/sql/factory'
import { NativeSqliteIndex } from '../../app/storage/database/sql/reader'
import { NativeSqliteObjectStore } from '../../app/storage/database/sql/store'
import { openShellSqlite } from './sqlite'
import { installWindowsShell } from './windowsShell'

/** The tests of storage run a second time, inside a desktop shell that keeps the databases in its SQLite. */
window.shellSqlite = openShellSqlite(await initSqlJs({ locateFile: () => wasm }))
installWindowsShell({ capabilities: ['sqlite'] })
installSqlEngine(call => createSqlFactory(call))
// The engine takes only the databases of the test slot.
for (const [use, name] of Object.entries(IDB_NAMES))
  Reflect.set(IDB_NAMES, use, name.replace(/^(TavroApp|Tavro|POS)/, 'TavroTest'))
// For the tests that look into a database by themselves, or make its requests fail.
Object.defineProperty(window, 'indexedDB', { value: getIndexedDBFactory() })
Object.assign(window, {
  IDBDatabase: NativeSqliteDatabase,
  IDBObjectStore: NativeSqliteObjectStore,
  IDBIndex: NativeSqliteIndex,
})
