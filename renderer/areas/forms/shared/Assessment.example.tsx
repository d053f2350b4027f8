/*
 * Defines a head injury assessment entirely in code and shows it in an AssessmentDialog with
 * made-up answers, so the dialog can be seen without loading anything. The definition goes in
 * whole, and the answers refer to its questions by code and to its choices by label, so a renamed
 * code or label must be changed in both places. Scores come from the weights that options attaches
 * to each choice, and the total question names the three questions it draws on. Earlier entries
 * and the context are built afresh on every render, with times on the current day.
 */
import { ActionIcon, Checkbox } from '@mantine/core';
import { IconCloudOff, IconPrinter } from '@tabler/icons-react';
import { defineForm, type FieldOption } from '../services/formDefinition';
import { AssessmentDialog } from './AssessmentDialog';

/**
 * Splits at each comma followed by a space, so a label cannot contain that pair itself. The label
 * is also the stored value, which means rewording a choice changes what an answer has to say to
 * match it. Weights are paired by place: with [4, 3, 2, 1], "To sound" is second and gets 3. Where
 * the list of weights is left out or too short, the weight is undefined.
 */
const options = (labels: string, weights: readonly number[] = []): FieldOption[] =>
  labels.split(', ').map((label, place) => ({ value: label, label, weight: weights[place] }));

/**
 * One list serves both pupils, so a change here reaches rightReacts and leftReacts together. It
 * carries no weights, as neither question is part of the score.
 */
const REACTION = options('Brisk, Slow, None');
/**
 * Shared by the four limb questions. "Very weak" stays one choice because only a comma with a
 * space divides them.
 */
const STRENGTH = options('Normal, Weak, Very weak, None');

/** An assessment whose definition stands in code. */
export const headInjury = defineForm({
  formCode: 'HEAD_INJURY',
  formName: 'Head injury assessment',
  sections: [
    {
      key: 'record',
      title: 'Record details',
      locked: true,
      fields: [
        {
          code: 'std_encounter_datetime',
          label: 'Date and time',
          type: 'text',
          binding: { kind: 'derived' },
        },
        { code: 'std_recorded_by', label: 'Recorded by', type: 'text', binding: { kind: 'derived' } },
      ],
    },
    {
      key: 'consciousness',
      title: 'Consciousness',
      fields: [
        {
          code: 'tell',
          label: 'Tell the doctor at once when the score has fallen by 2 or more.',
          type: 'safety_note',
        },
        {
          code: 'eyes',
          label: 'Eyes open',
          type: 'radio',
          required: true,
          options: options('Spontaneous, To sound, To pressure, None', [4, 3, 2, 1]),
        },
        {
          code: 'speech',
          label: 'Speech',
          type: 'radio',
          required: true,
          options: options('Orientated, Confused, Words only, Sounds only, None', [5, 4, 3, 2, 1]),
        },
        {
          code: 'movement',
          label: 'Best movement',
          type: 'radio',
          required: true,
          options: options(
            'Obeys commands, Localises pain, Normal flexion, Abnormal flexion, Extension, None',
            [6, 5, 4, 3, 2, 1],
          ),
        },
        {
          code: 'total',
          label: 'Glasgow coma score',
          type: 'score',
          scoreOf: ['eyes', 'speech', 'movement'],
          scoreBands: [
            { min: 3, max: 8, label: 'Severe', tone: 'critical' },
            { min: 9, max: 12, label: 'Moderate', tone: 'urgent' },
            { min: 13, max: 15, label: 'Mild', tone: 'good' },
          ],
        },
      ],
    },
    {
      key: 'pupils',
      title: 'Pupils',
      fields: [
        { code: 'right', label: 'Right pupil', unit: 'mm', type: 'number', required: true },
        {
          code: 'rightReacts',
          label: 'Right pupil reacts',
          type: 'radio',
          required: true,
          options: REACTION,
        },
        { code: 'left', label: 'Left pupil', unit: 'mm', type: 'number', required: true },
        { code: 'leftReacts', label: 'Left pupil reacts', type: 'radio', required: true, options: REACTION },
      ],
    },
    {
      key: 'since',
      title: 'Since the last time',
      fields: [
        {
          code: 'signs',
          label: 'Signs',
          type: 'multiselect',
          options: options('Vomiting, Seizure, Worse headache, Fluid from ear'),
        },
        {
          code: 'seizures',
          label: 'Number of seizures',
          type: 'number',
          required: true,
          conditional: { field: 'signs', operator: 'equals', value: 'Seizure' },
        },
        {
          code: 'longest',
          label: 'Longest seizure',
          unit: 'minutes',
          type: 'number',
          required: true,
          conditional: { field: 'signs', operator: 'equals', value: 'Seizure' },
        },
      ],
    },
    {
      key: 'limbs',
      title: 'Limb strength',
      fields: ['Right arm', 'Left arm', 'Right leg', 'Left leg'].map(limb => ({
        code: limb,
        label: limb,
        type: 'select',
        required: true,
        options: STRENGTH,
      })),
    },
    {
      key: 'medicines',
      title: 'Medicines given',
      repeating: true,
      fields: [
        { code: 'medicine', label: 'Medicine', type: 'text', required: true },
        { code: 'dose', label: 'Dose', type: 'text', required: true },
        { code: 'time', label: 'Time', type: 'time', required: true },
      ],
    },
    {
      key: 'told',
      title: 'Who was told',
      fields: [
        { code: 'isTold', label: 'Was a doctor told?', type: 'boolean', look: 'yes_no', required: true },
        {
          code: 'doctor',
          label: 'Doctor told',
          type: 'text',
          required: true,
          conditional: { field: 'isTold', operator: 'is_truthy' },
        },
        {
          code: 'toldAt',
          label: 'Time told',
          type: 'time',
          required: true,
          conditional: { field: 'isTold', operator: 'is_truthy' },
        },
        { code: 'note', label: 'Note', type: 'textarea' },
      ],
    },
  ],
});

/**
 * Keeps the first ten characters of the ISO timestamp, which are the day in UTC, and joins the
 * given time to them without a zone. A time must come as two-digit hours and minutes, such as
 * "08:15", to give a well-formed moment.
 */
const today = (time: string) => `${new Date().toISOString().slice(0, 10)}T${time}`;
/**
 * The band is fixed and not worked out from the total. It agrees with the totals used below, 13
 * and 14, since the definition's "Mild" runs from 13 to 15; an entry with 12 or less would need
 * another band.
 */
const earlier = (id: string, total: number, time: string, by: string, state: string) => ({
  id,
  total,
  band: 'Mild',
  at: today(time),
  by,
  state,
});

/**
 * The starting answers weigh 2 for eyes, 2 for speech and 5 for movement, which makes 9, the
 * lowest total of the "Moderate" band. The newest earlier entry has 13, so this is a fall of 4,
 * more than the 2 that the safety note speaks of. "Seizure" is among the signs because the two
 * seizure questions depend on it. The left pupil and the limbs are required but start without an
 * answer.
 */
export default function AssessmentExample() {
  return (
    <AssessmentDialog
      definition={headInjury}
      patient={{
        firstName: 'Elizabeth',
        lastName: 'Tuilagi-Namaliu',
        dateOfBirth: '1988-03-14',
        gender: 'female',
        mrn: 'MRN000214',
      }}
      context={{ core: { std_encounter_datetime: today('10:20'), std_recorded_by: 'Grace Tamba' } }}
      initialValues={{
        eyes: 'To pressure',
        speech: 'Sounds only',
        movement: 'Localises pain',
        right: 3,
        rightReacts: 'Brisk',
        signs: ['Vomiting', 'Seizure'],
      }}
      earlier={{
        entries: [
          { ...earlier('4', 13, '08:15', 'Ruth Kapi', 'Not signed'), _isLocal: true },
          earlier('3', 14, '06:10', 'Ruth Kapi', 'Signed'),
          earlier('2', 14, '04:05', 'Dr Henry Vagi', 'Signed'),
        ],
        // Choosing an earlier entry changes nothing here. Submitting and closing are empty as
        // well, and no state is kept that could unmount the dialog.
        onOpen: () => {},
        children: <Checkbox size="xs" label="Include corrected and entered-in-error" />,
      }}
      actions={
        <ActionIcon size="lg" aria-label="Print">
          <IconPrinter size={18} />
        </ActionIcon>
      }
      footNote={
        <>
          <IconCloudOff size={16} aria-hidden="true" />
          You are offline. Entries are sent when the connection is back.
        </>
      }
      onSubmit={async () => {}}
      done="Assessment saved"
      onClose={() => {}}
    />
  );
}
