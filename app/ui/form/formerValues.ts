type Field = HTMLInputElement | HTMLTextAreaElement

/** As if it had been typed there. */
export function writeInto(field: Field, text: string): void {
  field.setRangeText(text, 0, field.value.length, 'end')
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
}

/** What stood in fields before a scanner typed into them. A full one may have led on to the next. */
export function createFormerValues() {
  const values = new Map<Field, string>()

  return {
    forget: () => values.clear(),
    keep(field: Field): void {
      if (!values.has(field)) values.set(field, field.value)
    },
    of: (field: Field) => values.get(field),
    putBack(): void {
      // Where the code began: the field that it had led on to may go away again.
      values.keys().next().value?.focus()
      for (const [field, value] of [...values].reverse()) writeInto(field, value)
      values.clear()
    },
  }
}
