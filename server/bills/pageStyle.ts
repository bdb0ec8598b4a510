import { html } from '../http/html'

/** The look's colours and shapes, as the application has them, in the customer's own theme and black on paper. */
export const PAGE_STYLE = html`<style>
:root { color-scheme: light dark; --bg: #fff; --surface: #f6f5f4; --raised: #ecebe9; --line: #dcdad7; --text: #141414;
  --muted: #5f5f5f; --accent: #ff6b35; --warn: #8a5300; --warn-soft: #8a530021 }
@media (prefers-color-scheme: dark) {
  :root { --bg: #000; --surface: #111; --raised: #1a1a1a; --line: #2a2a2a; --text: #f5f5f5; --muted: #9a9a9a;
    --warn: #fbbf24; --warn-soft: #fbbf2421 }
}
* { box-sizing: border-box; margin: 0 }
body { background: var(--bg); color: var(--text); overflow-wrap: anywhere;
  font: 15px/1.45 "Inter Variable", Inter, system-ui, "Noto Sans Sinhala", "Iskoola Pota", "Nirmala UI",
    "Noto Sans Tamil", Latha, sans-serif; -webkit-text-size-adjust: 100% }
main { max-width: 560px; margin: 0 auto; padding: 28px 16px 40px }
header { display: grid; gap: 4px; justify-items: center; text-align: center; margin-bottom: 20px }
header img { max-width: 200px; max-height: 96px; margin-bottom: 8px; border-radius: 6px; background: #fff }
h1 { font-size: 22px; font-weight: 600; line-height: 1.25; text-wrap: balance }
h2 { font-size: 17px; font-weight: 600 }
p { white-space: pre-line }
a { color: inherit }
.muted { color: var(--muted); font-size: 13px }
.card { background: var(--surface); border-radius: 14px; padding: 16px }
.pair { display: flex; justify-content: space-between; align-items: baseline; gap: 4px 16px }
.pair > :last-child { text-align: right }
.amount { font-variant-numeric: tabular-nums; white-space: nowrap }
.mark { display: inline-block; padding: 2px 8px; border-radius: 999px; background: var(--warn-soft); color: var(--warn);
  font-size: 12px; font-weight: 600; white-space: nowrap }
ol { list-style: none; padding: 0; margin: 14px 0; border: solid var(--line); border-width: 1px 0 }
li { padding: 10px 0; break-inside: avoid }
li + li { border-top: 1px solid var(--line) }
.sums { display: grid; gap: 6px; break-inside: avoid }
.total { align-items: center; flex-wrap: wrap; padding: 6px 0; font-size: 17px; font-weight: 600 }
.total .amount { margin-left: auto; font-size: 28px; line-height: 1.2 }
footer { margin-top: 20px; text-align: center }
nav { display: flex; flex-wrap: wrap; justify-content: center; gap: 8px; margin-top: 16px }
.button { display: inline-flex; align-items: center; min-height: 44px; padding: 0 16px; border-radius: 10px;
  background: var(--raised); font-weight: 500; text-decoration: none }
.button.next { background: var(--accent); color: #000; font-weight: 600; margin-top: 16px }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
.message { display: grid; gap: 8px; justify-items: center; text-align: center; margin-top: 12vh; padding: 28px 20px }
@media print {
  :root { color-scheme: light; --bg: #fff; --surface: #fff; --line: #bbb; --text: #000; --muted: #444; --warn: #000;
    --warn-soft: transparent }
  main, .card { max-width: none; padding: 0 }
  nav { display: none }
}
</style>`
