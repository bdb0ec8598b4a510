import { useEffectEvent, useLayoutEffect, useRef } from 'react'

interface EditableTextProps {
  as: 'h1' | 'h2' | 'p'
  className: string
  value: string
  editing?: boolean
  onChange: (text: string) => void
}

/** A text that the owner types in place. It counts when it loses the focus. */
export function EditableText({ as: Tag, className, value, editing, onChange }: EditableTextProps) {
  const element = useRef<HTMLHeadingElement>(null)

  function takeTyped() {
    // Not `innerText`, which would hand back a small heading in the capitals that it is drawn in.
    const typed = (element.current?.textContent ?? value).replace(/\n+$/, '')
    if (typed !== value.replace(/\n+$/, '')) onChange(typed)
  }
  const takeLast = useEffectEvent(takeTyped)
  // Back, a reload or a closed window take the text away while it still has the focus.
  useLayoutEffect(() => {
    if (!editing) return
    const leave = () => takeLast()
    // Captured, to come before the studio asks whether anything is unsaved.
    addEventListener('beforeunload', leave, { capture: true })
    return () => {
      removeEventListener('beforeunload', leave, { capture: true })
      leave()
    }
  }, [editing])

  if (!editing) return <Tag className={className}>{value}</Tag>
  return (
    <Tag
      // Typing replaces the text node that React drew, so a new value needs a new element.
      key={value}
      ref={element}
      className={className}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      onKeyDown={event => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        event.currentTarget.blur()
      }}
      onBlur={takeTyped}
    >
      {value}
    </Tag>
  )
}
