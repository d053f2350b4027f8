import type { Study } from '../sample/studies';

const escaped = (text = '') => text.replace(/[&<>"']/g, sign => `&#${sign.charCodeAt(0)};`);

const RIBS = [70, 95, 120, 145, 170, 195, 220]
  .map(
    y =>
      `<path d="M150 ${y} C95 ${y - 22} 55 ${y} 42 ${y + 30} M150 ${y} C205 ${y - 22} 245 ${y} 258 ${y + 30}"/>`,
  )
  .join('');

/** Drawn, not taken: nobody was ever in front of these pictures. */
const DRAWINGS: [fits: RegExp, drawing: string][] = [
  [
    /chest/i,
    `<g fill="#0a0a0a"><ellipse cx="98" cy="150" rx="48" ry="92"/><ellipse cx="202" cy="150" rx="48" ry="92"/></g>
     <path d="M150 130 C200 130 215 190 190 225 C165 240 145 225 145 190Z" fill="#999"/>
     <g fill="none" stroke="#777" stroke-width="6">${RIBS}</g><rect x="143" y="30" width="14" height="230" fill="#aaa"/>`,
  ],
  [
    /head|brain/i,
    `<ellipse cx="150" cy="150" rx="105" ry="125" fill="none" stroke="#ddd" stroke-width="12"/>
     <ellipse cx="150" cy="150" rx="95" ry="115" fill="#555"/><path d="M150 45V255" stroke="#333" stroke-width="3"/>
     <path d="M135 120C115 140 120 175 138 185M165 120C185 140 180 175 162 185" stroke="#111" stroke-width="14" fill="none"/>`,
  ],
  [
    /abd|ultrasound/i,
    `<path d="M150 20 L285 250 A180 180 0 0 1 15 250Z" fill="#2a2a2a"/><ellipse cx="140" cy="160" rx="48" ry="26" fill="#080808"/>
     <circle cx="152" cy="168" r="7" fill="#eee"/><path d="M152 176 L158 240" stroke="#0a0a0a" stroke-width="12"/>`,
  ],
  [
    /./,
    `<g fill="#bbb"><rect x="110" y="20" width="30" height="170" rx="12"/><rect x="160" y="20" width="30" height="170" rx="12"/>
     <circle cx="120" cy="210" r="13"/><circle cx="146" cy="214" r="12"/><circle cx="172" cy="212" r="13"/></g>
     <path d="M112 165 L140 155" stroke="#333" stroke-width="3"/>`,
  ],
];

/** A small viewer: the study's pictures, side by side, on black. */
export function viewerPage(study: Study | undefined): string {
  const title = study
    ? `${study.patientName ?? 'Unnamed'} · ${study.description ?? 'Study'}`
    : 'Please sign in';
  const drawing = DRAWINGS.find(([fits]) => fits.test(`${study?.description} ${study?.modality}`))?.[1] ?? '';
  const pictures = Array.from(
    { length: study?.instances ?? 0 },
    (_, index) =>
      `<figure><svg viewBox="0 0 300 280" role="img" aria-label="Picture ${index + 1}" style="filter:brightness(${1 + index * 0.15})">${drawing}</svg><figcaption>${index + 1} of ${study?.instances}</figcaption></figure>`,
  ).join('');
  return `<!doctype html><html lang="en"><meta charset="utf-8"><title>${escaped(title)}</title>
<style>body{margin:0;background:#000;color:#cbd5e1;font:14px system-ui}header{padding:12px 20px;border-bottom:1px solid #334155}
main{display:flex;flex-wrap:wrap;gap:12px;padding:12px}figure{margin:0;flex:1 1 360px;text-align:center}svg{width:100%;max-height:78vh;background:#111}</style>
<header><b>${escaped(title)}</b>${study ? ` · ${escaped(study.studyDate.slice(0, 10))} · drawn pictures of the local archive` : ''}</header>
<main>${pictures || 'This address belongs to somebody who is signed in.'}</main></html>`;
}
