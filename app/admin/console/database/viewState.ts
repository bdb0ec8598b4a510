/*
 * Defines what the database browser remembers on the device and how stored values are made usable
 * again. Each setting pairs a storage name with a function that turns whatever was stored into a
 * valid shape, so readers need no checks of their own. The limits for zoom and page size live here
 * too, as does the rule for which database to open first.
 */
import type { DatabaseEntry } from '../../../../common/console/tables'
import { deviceSetting } from '../../../foundation/deviceSetting'
import { lsUnderscore } from '../../../foundation/slot'

export const ADMIN_DB_PAGE_SIZES = [100, 200, 500, 1000]
export const ZOOM_MIN = 0.7
export const ZOOM_MAX = 1.6
export const CONTAINER_DATABASE = 'tamblin_docker'

/**
 * Rounds to one decimal and then limits: 1.26 becomes 1.3 and 2 becomes 1.6. Anything but a finite
 * number gives 1.
 */
export const clampZoom = (zoom: unknown) =>
  typeof zoom === 'number' && Number.isFinite(zoom)
    ? Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, Math.round(zoom * 10) / 10))
    : 1

const text = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * Repairs field by field, so one bad value doesn't cost the others: a skip of -5 becomes 0, 12.7
 * becomes 12, and a pageSize of 250, which isn't offered, becomes 200.
 */
export function cleanView(stored: unknown) {
  // Object() turns null or undefined into an empty object, so reading the fields below cannot
  // throw.
  const view = Object(stored)
  return {
    pgDatabase: text(view.pgDatabase),
    activeTable: text(view.activeTable),
    tableFilter: text(view.tableFilter),
    search: text(view.search),
    branchId: text(view.branchId),
    orderBy: text(view.orderBy),
    orderDir: view.orderDir === 'asc' ? 'asc' : 'desc',
    skip: Math.max(0, Math.floor(Number(view.skip)) || 0),
    pageSize: ADMIN_DB_PAGE_SIZES.find(size => size === view.pageSize) ?? 200,
    zoom: clampZoom(view.zoom),
    savedAt: Number(view.savedAt) || 0,
  }
}
export type AdminDbViewState = ReturnType<typeof cleanView>

/** What the parts of the browser are drawn with. */
export interface ViewProps {
  view: AdminDbViewState
  change: (changes: Partial<AdminDbViewState>) => void
}

export const savedView = (prefix: string) =>
  deviceSetting(lsUnderscore(`admin_db_browser_v2:${prefix}`), cleanView)

/** One for the primary and the replica. */
export const pickedDatabase = deviceSetting(lsUnderscore('admin_db_picker_selected'), text)

/**
 * Kept per prefix, database and table; "_" fills the place of an empty database name. The entries
 * are not checked here, because orderColumns drops what matches no column.
 */
export const savedColumnOrder = (prefix: string, database: string, table: string) =>
  deviceSetting(
    lsUnderscore(`admin_db_col_order_v1:${prefix}:${database || '_'}:${table}`),
    (stored): unknown[] => (Array.isArray(stored) ? stored : []),
  )

/**
 * Remembered names are tried in the order given, before the fixed fallbacks. The result is
 * undefined just for an empty list.
 */
export function chooseDatabase(listed: DatabaseEntry[], ...remembered: string[]): DatabaseEntry | undefined {
  const named = [...remembered, CONTAINER_DATABASE].flatMap(
    name => listed.find(one => one.name === name) ?? [],
  )
  return (
    named[0] ??
    listed.find(one => one.name.toLowerCase() === 'tamblin') ??
    listed.find(one => one.is_default) ??
    listed[0]
  )
}
