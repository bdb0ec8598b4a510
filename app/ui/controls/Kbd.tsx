/** The key that does the same, beside the words on a button. */
export function Kbd({ children }: { children: string }) {
  return <kbd className="ui-kbd">{children}</kbd>
}
