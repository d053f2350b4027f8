/*
 * Builds the referral letter as a DOM tree in the browser, with every style set inline so that the
 * sheet needs no stylesheet. A header and a signature line frame the label and text pairs that
 * `letterRows` gives, one paragraph to a pair. The finished sheet is returned detached; putting it
 * on a page or on paper is left to the caller.
 */
import type { Referral } from '../../services/referral';
import { letterRows } from './documentRules';

const STYLES = {
  sheet: 'width:720px;background:#fff;color:#111;font:11px/1.5 Arial,Helvetica,sans-serif;padding:8px',
  head: 'display:flex;justify-content:space-between;align-items:flex-end;border-bottom:2px solid #111;padding-bottom:8px;margin-bottom:12px',
  line: 'margin:0 0 6px;white-space:pre-line',
  sign: 'margin-top:56px;width:40%;border-top:1px solid #111;padding-top:4px',
};

function element(tag: string, style: string, ...content: (string | Node)[]): HTMLElement {
  const made = document.createElement(tag);
  made.style.cssText = style;
  // `append` turns strings into text nodes, so a `<` typed into a referral shows as a character
  // and is not parsed as markup.
  made.append(...content);
  return made;
}

/** The referral letter as this computer can make it, when the server that prints it cannot be reached. */
export function buildOfflineReferralLetter(referral: Referral): HTMLElement {
  const facility = referral.referredFromFacilityName || 'Referral';
  const title = element(
    'div',
    'text-align:right',
    element('b', 'font-size:13px', 'REFERRAL LETTER'),
    element('div', 'color:#b45309;font-size:9px', 'Printed offline — verification pending sync'),
  );
  return element(
    'div',
    STYLES.sheet,
    element('div', STYLES.head, element('b', 'font-size:18px', facility), title),
    ...letterRows(referral).map(([label, text]) =>
      element('p', STYLES.line, element('b', '', `${label}: `), text),
    ),
    element('div', STYLES.sign, 'Signature and stamp'),
  );
}
