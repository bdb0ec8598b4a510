export interface DatabaseEntry {
  name: string
  display_title?: string
  physical_database?: string
  is_default?: boolean
  read_only?: boolean
}

export interface TableColumn {
  name: string
  /** As PostgreSQL calls it: "integer", "jsonb". */
  type: string
  nullable: boolean
  /** False for secrets, and for what the server itself keeps in order. */
  writable: boolean
}

export interface TableSchema {
  table: string
  columns: TableColumn[]
  /** '' where no single column names a row, or where rows must not be changed by hand. */
  primary_key: string
  order_column: string
  has_branch_id: boolean
}

export type TableRow = Record<string, unknown>

/** Text as it was typed: the server converts it by the type of its column. */
export type CellInput = string | boolean | null
