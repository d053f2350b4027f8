/*
 * Puts the clinical inputs into four cards: scored questions, beds, signatures and photos. Each
 * card holds its choices in its own state and passes them down as value and change handler. The
 * scored card derives its total from the questions and the answers at each render instead of
 * storing it. The signature card also waits for a second person: its button asks for a witness and
 * goes on only with the proof that comes back.
 */
import { Button, Group, SimpleGrid, Stack } from '@mantine/core';
import { useRef, useState } from 'react';
import { BedCards, BedPicker } from '#ui/clinical/BedPicker';
import type { BedOption } from '#ui/clinical/bedChoice';
import { PhotoStrip, type StripPhoto } from '#ui/clinical/PhotoStrip';
import { ScoreChoice, ScoreTotal } from '#ui/clinical/ScoreChoice';
import { SegmentChoice, YesNoChoice } from '#ui/clinical/SegmentChoice';
import { scoreOf } from '#ui/clinical/scores';
import { CoSignFields, NO_CO_SIGNER, useWitness } from '#ui/clinical/WitnessDialog';
import { type SignatureHandle, SignaturePad } from '#ui/inputs/SignaturePad';
import { PageCard } from '#ui/page/PageCard';

/**
 * Points fall from the number of labels down to 1, so labels must be listed best first. Four
 * labels give 'Spontaneous' 4 and 'None' 1; five give 'Orientated' 5. The label is also the stored
 * value, so it must be unique within its question, and rewording it orphans answers already given.
 */
const answers = (...labels: string[]) =>
  labels.map((label, at) => ({ value: label, label, points: labels.length - at }));
/**
 * The keys are those under which the answers are kept. With 4, 5 and 6 options the points add up
 * to at least 3 and at most 15.
 */
const QUESTIONS = [
  { key: 'eyes', label: 'Eyes open', options: answers('Spontaneous', 'To sound', 'To pressure', 'None') },
  {
    key: 'speech',
    label: 'Speech',
    options: answers('Orientated', 'Confused', 'Words only', 'Sounds only', 'None'),
  },
  {
    key: 'movement',
    label: 'Best movement',
    options: answers(
      'Obeys commands',
      'Localises pain',
      'Normal flexion',
      'Abnormal flexion',
      'Extension',
      'None',
    ),
  },
];
/**
 * Both ends belong to a band, and the three bands cover 3 to 15 without gap or overlap; another
 * question or option would shift that range.
 */
const BANDS = [
  { label: 'Severe', from: 3, to: 8, color: 'critical' },
  { label: 'Moderate', from: 9, to: 12, color: 'urgent' },
  { label: 'Mild', from: 13, to: 15, color: 'good' },
];

/** Scored questions side by side; the total comes with the last answer. */
export function AssessmentQuestions() {
  // Starts with two of three answers, worth 2 points each, and no entry for movement, which is
  // shown as null. Adding 'Localises pain' with 5 points makes 9, the lowest Moderate score.
  const [given, setGiven] = useState<Record<string, string>>({ eyes: 'To pressure', speech: 'Sounds only' });
  const [brisk, setBrisk] = useState<string | null>('Brisk');
  // Null means not answered yet, which is different from false, the answer No.
  const [seizure, setSeizure] = useState<boolean | null>(null);
  return (
    <PageCard title="Consciousness">
      <SimpleGrid cols={3} mb="md">
        {QUESTIONS.map(({ key, ...question }) => (
          <ScoreChoice
            key={key}
            {...question}
            required
            value={given[key] ?? null}
            onChange={value => setGiven({ ...given, [key]: value })}
          />
        ))}
      </SimpleGrid>
      <ScoreTotal label="Glasgow coma score" bands={BANDS} {...scoreOf(QUESTIONS, given)} />
      <Group mt="md" gap="xl">
        <SegmentChoice
          label="Right pupil reacts"
          options={['Brisk', 'Slow', 'None'].map(each => ({ value: each, label: each }))}
          value={brisk}
          onChange={setBrisk}
        />
        <YesNoChoice label="Seizure" value={seizure} onChange={setSeizure} />
      </Group>
    </PageCard>
  );
}

/**
 * The optional fields are left out here and there on purpose of display: the second bed has no
 * meets and an empty equipment list, the third has a type but no room.
 */
const beds: BedOption[] = [
  { id: 'b1', number: 'MW-04', ward: 'Medical Ward', room: '2', equipment: ['O₂'], meets: 1 },
  { id: 'b2', number: 'MW-07', ward: 'Medical Ward', room: '3', equipment: [] },
  {
    id: 'b3',
    number: 'MW-11',
    ward: 'Medical Ward',
    type: 'icu',
    equipment: ['O₂', 'Mon', 'Vent'],
    meets: 2,
  },
];

/** A bed by its number, or out of all free ones. */
export function BedChoices() {
  // One id shared by the first picker and the cards, so a choice in either shows in both. The
  // other two pickers show an empty list and an undefined one, and their value stays ''.
  const [bed, setBed] = useState('');
  return (
    <PageCard title="Bed">
      <SimpleGrid cols={3} mb="md">
        <BedPicker beds={beds} value={bed} onChange={setBed} />
        <BedPicker beds={[]} value="" onChange={setBed} />
        <BedPicker beds={undefined} hasWard={false} value="" onChange={setBed} />
      </SimpleGrid>
      <BedCards label="Available beds" beds={beds} value={bed} onChange={setBed} />
    </PageCard>
  );
}

const nurses = [
  { id: 'n1', name: 'Helen Toua' },
  { id: 'n2', name: 'Grace Tamba' },
];

// Stands for a service that is never queued.
const verify = async () => ({ data: { witnessToken: 'of one write', witnessName: 'Helen Toua' } });

/** One's own signature, and that of a second person. */
export function Signatures() {
  const pad = useRef<SignatureHandle>(null);
  // Set by the pad whenever its signed state changes; the prescription button stays disabled until
  // it is true.
  const [isSigned, setIsSigned] = useState(false);
  const [second, setSecond] = useState(NO_CO_SIGNER);
  // Gives both the function that asks and the dialog element; the dialog must stay in the markup
  // below, or the question has nowhere to appear.
  const witness = useWitness(verify);
  // Waits at the question until it is settled. Without a proof nothing follows, so the write
  // belongs inside the condition.
  const destroy = async () => {
    const proof = await witness.ask({ action: 'Destroy 3 ampoules of morphine 10 mg' });
    // The token goes with the one write here and is forgotten.
    if (proof) await Promise.resolve(proof.witnessToken);
  };
  return (
    <PageCard title="Signatures">
      <Stack gap="md">
        <SignaturePad ref={pad} label="Dr Alice Namaliu" showESignature onSignedChange={setIsSigned} />
        <CoSignFields label="Second nurse" people={nurses} value={second} onChange={setSecond} />
        <Group mt="md">
          <Button disabled={!isSigned}>Sign the prescription</Button>
          <Button variant="default" onClick={destroy}>
            Destroy
          </Button>
        </Group>
      </Stack>
      {witness.dialog}
    </PageCard>
  );
}

/**
 * The SVG has to be encoded because a raw # in a colour would begin a URL fragment and cut the
 * image off; '#b08968' becomes '%23b08968'.
 */
const tint = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><rect width="4" height="3" fill="${color}"/></svg>`)}`;

/**
 * Covers three kinds of address: a string with a picture, undefined together with a waiting text,
 * and null with neither.
 */
const photos: StripPhoto[] = [
  { id: '1', address: tint('#b08968'), caption: 'Left knee, medial', detail: 'Grace Tamba · 30 Dec, 10:20' },
  { id: '2', address: undefined, caption: 'Specimen', waiting: 'On this device, not sent yet' },
  { id: '3', address: null, caption: 'Wound before closure' },
];

export function Photos() {
  // Removal compares objects, not ids, so the strip must hand back the very photo it was given.
  // The filter makes a new array and leaves the constant list whole.
  const [shown, setShown] = useState(photos);
  return (
    <PageCard title="Operation photos">
      <PhotoStrip
        label="Operation photos"
        photos={shown}
        onAdd={() => {}}
        onRemove={photo => setShown(shown.filter(each => each !== photo))}
      />
    </PageCard>
  );
}
