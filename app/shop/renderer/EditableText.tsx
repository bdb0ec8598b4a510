interface EditableTextProps {
  as: 'h1' | 'h2' | 'p'
  className: string
  value: string
  editing?: boolean
  onChange: (text: string) => void
}

/** A text that the owner types in place. It counts when it loses the focus. */
export function EditableText({ as: Tag, className, value, editing, onChange }: EditableTextProps) {
  if (!editing) return <Tag className={className}>{value}</Tag>
  return (
    <Tag
      // Typing replaces the text node that React drew, so a new value needs a new element.
      key={value}
      className={className}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      onKeyDown={event => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        event.currentTarget.blur()
      }}
      onBlur={event => {
        // Not `innerText`, which would hand back a small heading in the capitals that it is drawn in.
        const typed = (event.currentTarget.textContent ?? '').replace(/\n+$/, '')
        if (typed !== value.replace(/\n+$/, '')) onChange(typed)
      }}
    >
      {value}
    </Tag>
  )
}
