import { paged } from '#servers/kit/query';
import { type Call, routes } from '#servers/kit/routes';
import { sampleId } from '#servers/kit/sample';
import { ICD10, type Icd10Entry } from '#servers/sample/icd10';

const LIST = { codeSetId: sampleId('code-set', 'icd10'), codeSetKey: 'icd10', name: 'ICD-10' };

const plain = (text: string) => text.toLowerCase().replace(/[^a-z0-9]+/g, ' ');
const entries = ICD10.map(entry => ({
  ...entry,
  id: sampleId('diagnosis', entry.code),
  text: `${entry.code.toLowerCase()} ${plain(entry.code)} ${plain(entry.display)}`,
}));

/** Codes that begin so come first, then names that do, then the rest. */
function search(typed: string | undefined, limit: number) {
  const words = (typed ?? '').toLowerCase().split(/\s+/).filter(Boolean);
  const text = words.join(' ');
  const rank = ({ code, display }: Icd10Entry) =>
    code.toLowerCase().startsWith(text) ? 0 : display.toLowerCase().startsWith(text) ? 1 : 2;
  return entries
    .filter(entry => words.every(word => entry.text.includes(word)))
    .sort((a, b) => rank(a) - rank(b))
    .slice(0, limit);
}

const limitOf = (call: Call) => Number(call.query.limit) || 20;

const COMMON =
  "Penicillin, Amoxicillin, Ceftriaxone, Co-trimoxazole, Aspirin, Ibuprofen, Codeine, Morphine, Chloroquine, Quinine, Lidocaine, Iodinated contrast media, Peanut, Tree nuts, Shellfish, Fish, Egg, Cow's milk, Latex, Bee venom, Dust mite, Pollen, Mould, Adhesive plaster or tape".split(
    ', ',
  );

const NONE = [
  ['No known allergies', 'all'],
  ['No known drug allergies', 'medication'],
  ['No known food allergies', 'food'],
  ['No known environmental allergies', 'environment'],
];

export default routes(ehr => {
  ehr.get('/code-set-settings/facility/effective', () => ({
    sets: [{ ...LIST, isEnabled: true, showInPicker: true }],
    primaryKey: LIST.codeSetKey,
  }));
  ehr.get('/code-sets/:id/entries', call =>
    paged(call.params.id === LIST.codeSetId ? entries : [], call.query, {
      show: ({ id, code, display }) => ({ id, code, display, printedCode: code }),
    }),
  );
  ehr.get('/diagnosis-codes/search', call => ({
    items: search(call.query.q, limitOf(call)).map(({ id, code, display }) => ({
      display,
      codes: [
        {
          code,
          display,
          codeSetKey: LIST.codeSetKey,
          setName: LIST.name,
          diagnosisId: id,
          printedCode: code,
        },
      ],
    })),
  }));
  ehr.get('/clinical-master-data/diagnoses', call =>
    search(call.query.search, limitOf(call)).map(({ id, code, display }) => ({
      id,
      name: display,
      icdCode: code,
    })),
  );

  ehr.get('/allergies/common', () => COMMON.map(name => ({ name })));
  ehr.get('/allergies/no-known', () => NONE.map(([name, scope]) => ({ name, scope, noKnown: true })));
});
