const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** Names come from imports and other people: on a page they are text, never tags. */
export const escapeHtml = (text: unknown) =>
  String(text ?? '').replace(/[&<>"']/g, sign => ENTITIES[sign] ?? '')
