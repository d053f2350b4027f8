/*
 * Runs the clinical choice widgets and two shared inputs in a real browser, through the roles,
 * labels and keys that a user has. Controlled widgets are wrapped in small components that hold
 * their value, since without a parent passing it back a choice would not show. The witness, photo
 * and signature tests follow one longer course of steps, in which later checks build on what
 * earlier presses left behind.
 */
import { type RefObject, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ApiError } from '#core/http/ApiError';
import { ChoiceChips } from '../inputs/ChoiceChips';
import { type SignatureHandle, SignaturePad } from '../inputs/SignaturePad';
import { VeltoProvider } from '../theme/VeltoProvider';
import { BedPicker } from './BedPicker';
import { PhotoStrip } from './PhotoStrip';
import { ScoreChoice, ScoreTotal } from './ScoreChoice';
import { YesNoChoice } from './SegmentChoice';
import { scoreOf } from './scores';
import { useWitness } from './WitnessDialog';

test('a witness signs in for one write; what goes wrong is said', async () => {
  // The four answers are used up in this order, one for each press: refused, offline, a reply
  // without a token, and at last a usable one.
  const verify = vi.fn<(email: string, password: string) => Promise<unknown>>();
  verify.mockRejectedValueOnce(new ApiError('Bad request', { status: 400 }));
  verify.mockRejectedValueOnce(new ApiError('Offline', { isOffline: true }));
  // The request itself succeeds here; reading the witness from the empty reply has to fail, and
  // lands in the same error path as a rejected call.
  verify.mockResolvedValueOnce({ data: {} });
  verify.mockResolvedValueOnce({ data: { token: 't1', witnessUserId: 'u2' } });
  const onWitness = vi.fn();
  // The press handler stays suspended in `ask` until the dialog settles, so the spy hears nothing
  // while attempts fail.
  function Desk() {
    const witness = useWitness(verify);
    return (
      <>
        <button type="button" onClick={async () => onWitness(await witness.ask({ action: 'Destroy 3' }))}>
          Destroy
        </button>
        {witness.dialog}
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Desk />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Destroy' }).click();
  const confirm = page.getByRole('button', { name: 'Confirm as witness' });
  await expect.element(confirm).toBeDisabled();
  // The spaces round both entries matter: the login must reach the server trimmed, the password
  // exactly as typed.
  await page.getByLabelText('Witness email or username').fill(' helen ');
  await page.getByLabelText('Witness password', { exact: true }).fill(' secret ');
  // Nothing is typed again between the presses, so this also shows that a failure keeps both
  // fields and makes the button usable again.
  for (const problem of ['cannot witness your own action', 'cannot be verified offline', 'did not return']) {
    await confirm.click();
    await expect.element(page.getByRole('alert')).toHaveTextContent(problem);
  }
  expect(onWitness).not.toHaveBeenCalled();
  // The fourth attempt goes through the form's submit instead of the button.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(verify).toHaveBeenCalledTimes(4);
  expect(verify).toHaveBeenLastCalledWith('helen', ' secret ');
  // The reply carries no name, so the trimmed login is expected to stand in for it.
  expect(onWitness).toHaveBeenCalledExactlyOnceWith({
    witnessToken: 't1',
    witnessUserId: 'u2',
    witnessName: 'helen',
    email: 'helen',
  });
});

test('a bed is found by its number with the keyboard alone', async () => {
  // Numbers run from MW-10 to MW-39.
  const beds = Array.from({ length: 30 }, (_, at) => ({ id: `b${at}`, number: `MW-${at + 10}` }));
  function Ward() {
    const [bed, setBed] = useState('');
    return <BedPicker beds={beds} value={bed} onChange={setBed} />;
  }
  await render(
    <VeltoProvider>
      <Ward />
    </VeltoProvider>,
  );
  const field = page.getByLabelText('Bed', { exact: true });
  await field.click();
  await expect.element(page.getByText('30 available')).toBeVisible();
  // Lower case and from the middle of the number: it fits MW-20 to MW-29, which makes ten.
  await field.fill('w-2');
  await expect.element(page.getByText('10 available · matching “w-2”')).toBeVisible();
  // MW-21 is the second match, so the first arrow press has to land on the first match and not
  // pass it.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(field).toHaveValue('MW-21');
});

test('there is no score before the last answer, and "not asked" is not "No"', async () => {
  // Values "v2" and "v1" with 2 and 1 points; both questions share this list, so their radios must
  // stay separate groups.
  const options = [2, 1].map(points => ({ value: `v${points}`, label: `Answer ${points}`, points }));
  const questions = [
    { key: 'a', options },
    { key: 'b', options },
  ];
  const onSeizure = vi.fn();
  function Assessment() {
    const [answers, setAnswers] = useState<Record<string, string>>({});
    return (
      <>
        {questions.map(({ key }) => (
          <ScoreChoice
            key={key}
            label={key}
            options={options}
            value={answers[key] ?? null}
            onChange={value => setAnswers({ ...answers, [key]: value })}
          />
        ))}
        <ScoreTotal
          label="Total"
          bands={[{ label: 'Good', from: 3, to: 4, color: 'good' }]}
          {...scoreOf(questions, answers)}
        />
        <YesNoChoice label="Seizure" value={false} onChange={onSeizure} />
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Assessment />
    </VeltoProvider>,
  );
  await page.getByRole('group', { name: 'a' }).getByLabelText('Answer 2').click();
  // One of two questions is open, which also calls for the singular wording.
  await expect.element(page.getByText('1 answer is missing')).toBeVisible();
  await page.getByRole('group', { name: 'b' }).getByLabelText('Answer 2').click();
  // The click left the focus in question b, where the arrow moves the choice from 2 points to 1: 2
  // + 1 = 3. The exact match below keeps the band's "3 to 4" from being taken for the total.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(page.getByText('3', { exact: true })).toBeVisible();
  // "No" is already chosen through `false`, so pressing it takes the answer back, and null is
  // reported instead of false.
  await page.getByRole('button', { name: 'No' }).click();
  expect(onSeizure).toHaveBeenCalledWith(null);
});

test('photos open in full size and are leafed through with the arrows, round the end', async () => {
  // With a null address no image has to load; the button's name then goes on after "Enlarge Hand",
  // which the loose name match allows.
  const photos = ['Knee', 'Hand'].map(caption => ({ id: caption, address: null, caption }));
  await render(
    <VeltoProvider>
      <PhotoStrip label="Photos" photos={photos} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Enlarge Hand' }).click();
  await expect.element(page.getByRole('dialog', { name: 'Hand' })).toBeVisible();
  // Hand is the last of two, so (1 + 1) % 2 leads to index 0, Knee.
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(page.getByRole('dialog', { name: 'Knee' })).toBeVisible();
});

test('a signature is drawn or given by name, and handed on as a picture', async () => {
  const pad: RefObject<SignatureHandle | null> = { current: null };
  const onSigned = vi.fn();
  await render(
    <VeltoProvider>
      <SignaturePad ref={pad} label="Doctor" showESignature onSignedChange={onSigned} />
    </VeltoProvider>,
  );
  // An untouched pad gives no file at all, rather than a blank picture.
  expect(pad.current!.toFile('a.png')).toBeUndefined();
  // A single click without a drag already counts as drawing.
  await page.getByRole('img', { name: 'Doctor' }).click();
  await expect.element(page.getByRole('button', { name: 'Clear' })).toBeVisible();
  expect(pad.current!.isElectronic).toBe(false);
  const file = pad.current!.toFile('a.png')!;
  expect([file.name, file.type, file.size > 100]).toEqual(['a.png', 'image/png', true]);
  await page.getByRole('button', { name: 'Clear' }).click();
  expect(pad.current!.toDataURL()).toBe('');
  await page.getByRole('button', { name: 'Sign electronically' }).click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Signed electronically');
  expect(pad.current!.getSignatureMetadata()).toMatchObject({ signedAt: expect.any(String) });
  // Drawn, cleared, signed electronically: one call for each change and none for the first render.
  expect(onSigned.mock.calls).toEqual([[true], [false], [true]]);
});

// Both groups offer the same values on purpose, so that a mix-up between them would show.
test('chips of which one is chosen are one stop for the Tab key, also beside others of their kind', async () => {
  const options = ['once', 'twice', 'thrice'].map(value => ({ value, label: value }));
  function Fields() {
    const [often, setOften] = useState('');
    const [long, setLong] = useState('twice');
    return (
      <>
        <ChoiceChips
          label="How often"
          options={options}
          value={often}
          onChange={setOften}
          onClear={() => setOften('')}
        />
        <ChoiceChips label="How long" options={options} value={long} onChange={setLong} />
        <input aria-label="Note" />
      </>
    );
  }
  await render(
    <VeltoProvider>
      <Fields />
    </VeltoProvider>,
  );
  const chip = (group: string, name: string) =>
    page.getByRole('radiogroup', { name: group }).getByRole('radio', { name });
  await userEvent.tab();
  // Reaching "twice" with one arrow press means that Tab had put the focus on the first chip, as
  // nothing was chosen yet.
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(chip('How often', 'twice')).toBeChecked();
  await userEvent.tab();
  // In a group with a choice, Tab lands on the chosen chip and not on the first.
  await expect.element(chip('How long', 'twice')).toHaveFocus();
  await userEvent.tab();
  await expect.element(page.getByLabelText('Note')).toHaveFocus();
  // Pressing the chosen chip again empties the group, which was given `onClear`.
  await page.getByRole('radiogroup', { name: 'How often' }).getByText('twice').click();
  await expect.element(chip('How often', 'twice')).not.toBeChecked();
});
