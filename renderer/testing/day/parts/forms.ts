/*
 * Has two administrators edit and publish one form while a nurse and a doctor fill it in, and
 * checks that neither edits nor answers are lost or mixed up. Each actor reads the form, waits and
 * then writes with the revision or version that was read, so writes based on an older state do
 * occur. Marks serve as question labels in edits and as answers in entries, and the promises find
 * them again in the draft and in the entries.
 */
import { customFormsService } from '#areas/forms/services/customFormsService';
import { addField, removeField, updateField } from '#areas/forms/services/formDraft';
import type { FormDraft } from '#areas/forms/services/formPlaces';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { DayPart, Person } from '../dayPart';

const FORM = '5b1f1a52-0000-4000-c000-000000000000';
/**
 * Filling goes by this code, whereas reading, saving and publishing the draft go by the id above;
 * the seeded form must carry both.
 */
const CODE = 'CF_ROUND';
const TOUCHPOINT = 'ipd.nursing';

interface Entry {
  formCode: string;
  version: number;
  data: Record<string, unknown>;
}
interface OwnForm {
  _id: string;
  draft: FormDraft;
  versions: { version: number; fields: { code: string; label: string }[] }[];
}

const retiredOf = (published: readonly { code: string }[]) => published.map(({ code }) => code);

/** Changes the draft as the editor does: from what was read, with its revision. */
async function edit({ pick, press, think, dice }: Person) {
  // Read before the wait on purpose: whatever others save meanwhile is missing from this copy.
  const form = await customFormsService.get(FORM);
  const retiredCodes = retiredOf(form.publishedFields);
  const old = pick(form.draft.fields);
  await think();
  await press('edit a form', mark => {
    // Starts from the draft that was read, inside the callback, so the change is built only when
    // the press takes place.
    let { draft } = form;
    // Everybody's new questions stay: they show whose edits were lost.
    if (old && dice.chance(0.3) && !/^m\d/.test(old.label)) draft = removeField(draft, old.code);
    const added = addField(draft, 'text', null, { retiredCodes });
    // The new field comes without the mark, so it is labelled in a second step, by the code that
    // addField returned.
    draft = updateField(added.draft, added.code, { label: mark }, { retiredCodes }).draft;
    // The spread carries the draftRevision that was read. If two editors both read revision 1, the
    // second still sends 1 after the first has saved, which makes the collision recognisable.
    return customFormsService.saveDraft(FORM, { ...form, draft });
  });
}

async function fill({ pick, press, think }: Person) {
  const patient = pick((await patientService.getAll({ limit: 100 })).rows);
  if (!patient) return;
  const { definition, version } = await customFormsService.fillDefinition(CODE);
  // Derived questions are left out; one without any binding passes.
  const question = pick(definition.fields.filter(({ binding }) => binding?.kind !== 'derived'));
  if (!question) return;
  // The form may get another version before this is saved, and once more before it is sent.
  await think();
  const { code, label } = question;
  await press(
    'fill a form',
    mark =>
      customFormsService.record(CODE, {
        patientId: idOf(patient),
        version,
        touchpoint: TOUCHPOINT,
        data: { [code]: mark },
      }),
    { version, code, label },
  );
}

export default {
  // The published version and the draft start with the same question, so the form can be filled
  // before anything is published. Version and draft revision both begin at 1 but are separate
  // numbers.
  morning: ({ facilityId }) => {
    const question = { code: 'appetite', label: 'Appetite', type: 'text', section: 'now', order: 1 };
    const sections = [{ key: 'now', title: 'Now' }];
    const placements = [{ touchpoint: TOUCHPOINT, requirement: 'optional', frequency: 'unlimited' }];
    const first = { formCode: CODE, formName: 'Round', version: 1, source: 'custom', sections };
    return {
      'custom-forms': [
        {
          _id: FORM,
          formCode: CODE,
          name: 'Round',
          category: 'general',
          status: 'active',
          facilityId,
          currentVersion: 1,
          placements,
          updatedAt: new Date().toISOString(),
          draftRevision: 1,
          versions: [{ ...first, fields: [question] }],
          draft: { sections, fields: [question], placements },
        },
      ],
    };
  },

  acts: {
    'changes a form': { by: 'admin', often: 2, act: edit },
    'changes the same form': { by: 'superadmin', often: 2, act: edit },
    'publishes a form': {
      by: 'superadmin',
      async act({ press, think }) {
        // Publishing sends the revision seen before the wait, so a draft that was edited in
        // between no longer matches it.
        const { draftRevision } = await customFormsService.get(FORM);
        await think();
        await press('publish', changeNote => customFormsService.publish(FORM, { changeNote, draftRevision }));
      },
    },
    'fills a form': { by: 'headnurse', often: 2, act: fill },
    'fills a form on the round': { by: 'doctor', often: 2, act: fill },
  },

  promises: {
    'no edit of a form is overwritten unseen': {
      async broken({ records, deeds, once }) {
        const form = (await records<OwnForm>('custom-forms')).find(({ _id }) => _id === FORM)!;
        // An edit adds a question labelled with its mark, and edits do not remove such questions.
        // A finished edit whose label is missing from the draft was therefore overwritten.
        return once(
          deeds('edit a form'),
          form.draft.fields.map(({ label }) => label),
        );
      },
    },
    'each answer is there once, under the question that was asked': {
      async broken({ records, deeds, once }) {
        const form = (await records<OwnForm>('custom-forms')).find(({ _id }) => _id === FORM)!;
        const entries = (await records<Entry>('custom-form-entries')).filter(
          ({ formCode }) => formCode === CODE,
        );
        const filled = deeds('fill a form');
        const answers = entries.flatMap(({ data }) => Object.values(data));
        // Remembers for each mark the label that was on the screen when the question was answered.
        const asked = new Map(filled.map(({ mark, facts }) => [mark, facts.label]));
        return [
          ...once(filled, answers),
          ...entries.flatMap(({ version, data }) =>
            Object.entries(data).flatMap(([code, mark]) => {
              // Looks in the version stored with the entry, not in the newest one. An answer given
              // to “Appetite” in version 1 passes while that version calls its code so; if it were
              // filed under a version with another label for the code, both labels would be
              // reported.
              const { fields } = form.versions.find(each => each.version === version)!;
              const label = fields.find(field => field.code === code)?.label;
              const question = asked.get(String(mark));
              return label === question ? [] : [`${mark} answers “${question}” and reads “${label}”`];
            }),
          ),
        ];
      },
    },
  },
} satisfies DayPart;
