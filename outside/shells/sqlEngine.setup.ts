import initSqlJs from 'sql.js'
import wasm from 'sql.js/dist/sql-wasm-browser.wasm?url'
import { getIndexedDBFactory, installSqlEngine } from '../../app/foundation/indexedDb'
import { createSqlFactory } from '../../app/storage/database/sql/factory'
import { openShellSqlite } from './sqlite'
import { installWindowsShell } from './windowsShell'

/** The tests of storage run a second time, inside a desktop shell that keeps the databases in its SQLite. */
window.shellSqlite = openShellSqlite(await initSqlJs({ locateFile: () => wasm }))
installWindowsShell({ capabilities: ['sqlite'] })
installSqlEngine(call => createSqlFactory(call))
// For the tests that look into a database by themselves.
Object.defineProperty(window, 'indexedDB', { value: getIndexedDBFactory() })
