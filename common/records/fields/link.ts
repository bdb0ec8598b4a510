/** Where a record keeps the local id of what `Field` names: the type of what `localIdField` gives. */
export type LocalIdField<Field extends string> = Field extends 'sale_id' | 'sale_item_id' | 'refund_id'
  ? `local_${Field}`
  : Field extends 'bill_id'
    ? 'supplier_bill_local_id'
    : Field extends `${infer Name}_id`
      ? `${Name}_local_id`
      : never

/** The two fields that name another record: by the server's id, and by its local id for as long as that is all it has. */
export type Link<Field extends string> = { [Name in Field]?: number | null } & {
  [Name in LocalIdField<Field>]?: string | null
}
