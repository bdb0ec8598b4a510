import { escapeHtml } from '../../common/text/escapeHtml'

/** A part of a page. Only `html` makes one. */
export class Html {
  constructor(readonly text: string) {}
}

type Part = Html | string | number | false | null | undefined | readonly Part[]

/**
 * Pages that the server draws. Whatever is put in is text, unless it is a part made in the same way:
 *
 *     html`<ul>${names.map(name => html`<li>${name}</li>`)}</ul>`
 */
export function html(texts: TemplateStringsArray, ...parts: Part[]): Html {
  return new Html(String.raw({ raw: texts }, ...parts.map(textOf)))
}

function textOf(part: Part): string {
  if (part instanceof Html) return part.text
  if (typeof part === 'object' && part !== null) return part.map(textOf).join('')
  return part === false ? '' : escapeHtml(part)
}
