import { expect, test } from 'vitest';
import { buildPrintableDocumentHtml } from './printableDocuments';

const name = 'Maria-Magdalena Theresia Agnes Toua-Namaliu von Wewak-Boikin';
const facility = 'Sir Hugo Berghuser Memorial Provincial Referral Hospital and Training Centre, Port Moresby';
const A4_HEIGHT = 1123;

test.each([
  [
    'birth_certificate',
    {
      child: { firstName: name, placeOfBirth: 'Labour ward 2, maternity building', mrn: 'MRN000123' },
      mother: { name, mrn: 'MRN000007' },
      fatherName: name,
      attendingClinician: name,
    },
  ],
  [
    'death_certificate',
    {
      deceased: {
        name,
        address: 'Section 14, Lot 27, Hohola 4',
        nationalId: '1',
        occupation: 'Headmistress',
      },
      causeOfDeath:
        'Septic shock → Pneumonia with empyema → Chronic obstructive pulmonary disease → Smoking | Contributing: Diabetes with nephropathy; Chronic kidney disease; Malnutrition',
      nextOfKin: ['son', 'daughter'].map(relation => ({ name, relation, phone: '+675 7000 0000' })),
      certifyingPhysician: name,
      witnessName: name,
      witnessDesignation: 'Head nurse, Intensive Care Unit',
    },
  ],
])('the signatures of a %s stand on the sheet that says whose it is', async (kind, content) => {
  const frame = document.createElement('iframe');
  frame.style.width = '210mm';
  frame.srcdoc = buildPrintableDocumentHtml(kind, { content: { facility, ...content } });
  const loaded = new Promise(resolve => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await loaded;
  const height = frame.contentDocument?.querySelector('body > div')?.getBoundingClientRect().height;
  frame.remove();
  expect(height).toBeLessThanOrEqual(A4_HEIGHT);
});
