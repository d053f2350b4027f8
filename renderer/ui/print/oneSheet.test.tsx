/*
 * Draws both certificates with names and facilities cut to five lengths and measures each page in
 * the browser's own layout. The page builder's HTML goes into an iframe one sheet wide, and the
 * height of its page element must not pass A4. The five lengths also move the text count, by which
 * a certificate picks its spacing.
 */
import { expect, test } from 'vitest';
import { buildPrintableDocumentHtml } from './printableDocuments';

const NAME = 'Maria-Magdalena Theresia Agnes Toua-Namaliu von Wewak-Boikin';
const FACILITY = 'Sir Hugo Berghuser Memorial Provincial Referral Hospital and Training Centre, Port Moresby';
/**
 * In CSS pixels, 96 to the inch: 297mm / 25.4 * 96 = 1122.5, rounded up so that a page at its
 * minimum height passes.
 */
const A4_HEIGHT = 1123;

const birth = (name: string) => ({
  child: { firstName: name, placeOfBirth: 'Labour ward 2, maternity building', mrn: 'MRN000123' },
  mother: { name, mrn: 'MRN000007' },
  fatherName: name,
  attendingClinician: name,
});
const death = (name: string) => ({
  deceased: { name, address: 'Section 14, Lot 27, Hohola 4', nationalId: '1', occupation: 'Headmistress' },
  causeOfDeath:
    'Septic shock → Pneumonia with empyema → Chronic obstructive pulmonary disease → Smoking | Contributing: Diabetes with nephropathy; Chronic kidney disease; Malnutrition',
  nextOfKin: ['son', 'daughter'].map(relation => ({ name, relation, phone: '+675 7000 0000' })),
  certifyingPhysician: name,
  witnessName: name,
  witnessDesignation: 'Head nurse, Intensive Care Unit',
});

async function heightOf(html: string): Promise<number | undefined> {
  const frame = document.createElement('iframe');
  frame.style.width = '210mm';
  frame.srcdoc = html;
  // Listened for before the frame is attached, because attaching starts the load.
  const loaded = new Promise(resolve => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await loaded;
  const height = frame.contentDocument?.querySelector('body > div')?.getBoundingClientRect().height;
  frame.remove();
  return height;
}

test.each([
  ['birth_certificate', birth],
  ['death_certificate', death],
])(
  'the signatures of a %s stand on the sheet that says whose it is, however long the names',
  async (kind, contentOf) => {
    const shares = [0.2, 0.4, 0.6, 0.8, 1];
    const heights = await Promise.all(
      shares.map(share => {
        // `slice` drops the fraction of its end: a fifth of the 60 letters of NAME is
        // "Maria-Magdal".
        const [name, facility] = [NAME, FACILITY].map(text => text.slice(0, text.length * share)) as [
          string,
          string,
        ];
        return heightOf(buildPrintableDocumentHtml(kind, { content: { facility, ...contentOf(name) } }));
      }),
    );
    // Keeps missing and zero heights as well, so a page that could not be measured fails too.
    expect(heights.filter(height => !height || height > A4_HEIGHT)).toEqual([]);
  },
);
