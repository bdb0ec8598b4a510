type Field = HTMLInputElement | HTMLTextAreaElement

/** As if it had been typed there. */
export function writeInto(field: Field, text: string): void {
  field.setRangeText(text, 0, field.value.length, 'end')
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
}

/** What stood in fields before a scanner typed into them. A full one may have led on to the next. */
export function createFormerValues() {
  const values = new Map<Field, string>()

  /** What a hand typed right before the code stays. */
  function before(field: Field, code = '') {
    const { value } = field
    const at = value.lastIndexOf(code)
    return code === '' || at < 0 || value === code
      ? values.get(field)
      : value.slice(0, at) + value.slice(at + code.length)
  }

  return {
    forget: () => values.clear(),
    keep(field: Field): void {
      if (!values.has(field)) values.set(field, field.value)
    },
    before,
    putBack(code?: string): void {
      // Where the code began: the field that it had led on to may go away again.
      values.keys().next().value?.focus()
      for (const field of [...values.keys()].reverse()) writeInto(field, before(field, code) ?? '')
      values.clear()
    },
  }
}
