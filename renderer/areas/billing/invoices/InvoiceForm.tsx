/*
 * Writes a new invoice or changes an existing one. `InvoiceForm` waits until an existing invoice
 * has been read and then hands it to `FilledForm`, which keeps everything typed in one draft.
 * Patient, visit, doctor and lines depend on each other: a picked patient brings the newest visit,
 * the visit brings department and doctor, and the doctor may bring a consultation line. Two refs
 * remember which of these steps is still due while data loads. For a new invoice, earlier bills
 * and open charges of the visit are loaded as well, to warn of billing twice.
 */
import { ActionIcon, Alert, Anchor, Button, Select, Textarea, TextInput } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { formatMoney } from '#core/display/money';
import { asText, idOf } from '#core/kit/answers';
import { type DateValue, dateOnly, formatDay, today } from '#core/kit/dates';
import { isSameText } from '#core/kit/words';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId, getTaxRate } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { InlineForm } from '#ui/record/InlineForm';
import { PackagePickerModal } from '../prices/PackagePickerModal';
import { type BillingDoctorEntry, listBillingDoctors } from '../services/billingDoctors';
import { chargesService } from '../services/chargesService';
import type { BillingPatient } from '../services/facilityPatients';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { VOID_STATES } from '../services/invoiceStates';
import { invoicingService } from '../services/invoicingService';
import type { ServicePackage } from '../services/packagesService';
import { searchInvoices } from '../services/searchInvoices';
import { billTotals, emptyLine, filledLines, withConsultation } from '../shared/billLines';
import { DoctorFeePicker } from '../shared/DoctorFeePicker';
import { BillTotals, LineEditor } from '../shared/LineEditor';
import { PatientEncounterPicker } from '../shared/PatientEncounterPicker';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { INVOICE_PAYMENT_METHODS } from '../vocabulary';
import {
  billedText,
  billsConsultation,
  checkInvoice,
  emptyInvoice,
  type InvoiceDraft,
  invoiceBody,
  invoiceDraftOf,
  invoiceParts,
} from './invoiceDraft';
import { loadVisits, type VisitOption, visitChoices, visitKind } from './visitOptions';
import './invoice-form.css';
import { NumberField } from '#ui/inputs/NumberField';

interface InvoiceFormProps {
  /** Left out for a new one. */
  invoice?: InvoiceRecord;
  onSaved: () => void;
  onClose: () => void;
  /** Shows another invoice. */
  onOpen: (invoice: InvoiceRecord) => void;
}

/** What only the list knew of patient and insurer stays, or saving would clear it. */
async function readInvoice(row: InvoiceRecord, signal?: AbortSignal): Promise<InvoiceRecord> {
  // An error is passed on to the caller: without the current record there is nothing to edit.
  const now = await invoicingService.readAgain(row, signal);
  return {
    ...now,
    insuranceProvider: now.insuranceProvider || row.insuranceProvider,
    insurancePolicyNumber: now.insurancePolicyNumber || row.insurancePolicyNumber,
  };
}

/** A new invoice, or a change to one. */
export function InvoiceForm({ invoice: row, ...leaving }: InvoiceFormProps) {
  const loaded = useLoaded({
    choice: [row?.id],
    when: row !== undefined,
    // `row` is certain here, since `when` holds the load back for a new invoice.
    load: signal => readInvoice(row!, signal),
  });
  // What is being typed stays as it is when the invoice is loaded anew.
  const [known, setKnown] = useState<InvoiceRecord>();
  // Setting state while rendering makes React render again at once; `!known` ends this after the
  // first time. Later loads no longer reach the form.
  if (!known && loaded.data) setKnown(loaded.data);
  // The way out is left to the caller: while loading, the arrow closes directly, but from the form
  // it goes through `draft.leave`.
  const back = (leave: () => void) => (
    <ActionIcon aria-label="Back to invoices" size="lg" onClick={leave}>
      <IconArrowLeft size={20} />
    </ActionIcon>
  );
  // Shows the waiting or the failure. The content of `Loaded` is null because the form is rendered
  // below as soon as `known` is set.
  if (row && !known) {
    return (
      <>
        <PageHeader title={`Edit invoice ${invoiceLabel(row)}`} back={back(leaving.onClose)} />
        <PageCard>
          <Loaded from={loaded} failed="This invoice could not be loaded, so it can't be changed now.">
            {() => null}
          </Loaded>
        </PageCard>
      </>
    );
  }
  // Mounted with its final invoice, on which the draft's starting values rely: they are taken
  // once.
  return <FilledForm invoice={known} back={back} {...leaving} />;
}

/**
 * Becomes the options of the department field. Entries without an id or a name are dropped, as
 * they could be neither saved nor recognised.
 */
const loadDepartments = async (signal: AbortSignal) =>
  filterByFacility<{ name?: string }>(await departmentsService.getAll({}, signal), getFacilityId())
    .map(department => ({ value: idOf(department), label: asText(department.name) }))
    .filter(({ value, label }) => value && label);

/**
 * Void invoices are left out, so a visit whose only invoice was voided doesn't count as billed.
 */
const invoicesOf = (patient: BillingPatient | null, signal?: AbortSignal) =>
  searchInvoices(
    { patientId: patient?._id, patientName: patient?.patientName, excludeStatuses: VOID_STATES },
    '',
    signal,
  );

/** What stands on a visit's account, and whether having been seen is among it. */
async function loadCharged(encounterId: string, signal: AbortSignal) {
  // If either request fails, the whole answer fails. The form then warns that charges are unknown
  // and doesn't show half of them.
  const [summary, charges] = await Promise.all([
    chargesService.getEncounterChargeSummary(encounterId, signal),
    chargesService.listEncounterCharges(encounterId, false, signal),
  ]);
  return { ...summary, hasConsultation: charges.some(({ category }) => category === 'consultation') };
}

interface FilledFormProps extends Omit<InvoiceFormProps, 'invoice'> {
  invoice?: InvoiceRecord;
  back: (leave: () => void) => React.ReactNode;
}

function FilledForm({ invoice, back, onSaved, onClose, onOpen }: FilledFormProps) {
  const isNew = invoice === undefined;
  // Worked out once and kept: the draft starts from it, and the later comparison with the server's
  // record reuses its patient. A tax rate changed meanwhile doesn't alter an open form.
  const [first] = useState(() =>
    invoice ? invoiceDraftOf(invoice, getTaxRate()) : emptyInvoice(getTaxRate()),
  );
  const prompt = usePrompt();
  const [picksPackage, setPicksPackage] = useState(false);
  // A preview for the header and no reservation; the number that counts comes with the created
  // invoice.
  const number = useLoaded({ when: isNew, load: signal => invoicingService.getNextNumber({}, signal) });
  const departments = useLoaded({ choice: [getFacilityId()], load: loadDepartments });
  const doctors = useLoaded({
    choice: [getFacilityId()],
    load: signal => listBillingDoctors({}, signal),
  });

  const unclear = useUnclearPayment();
  // `save` and `meanwhile` use `checkMeanwhile`, `places` and `choices`, which are declared
  // further down. They may therefore run only after this component has rendered, and not while
  // `useDraft` is being called.
  const draft = useDraft<InvoiceDraft, string>({
    first,
    check: form => checkInvoice(form, isNew),
    save: async form => {
      // The server numbers a new one: the number that it was to have may be another invoice's by now.
      const body = invoiceBody(form, { isNew, number: invoice?.invoiceNumber ?? '' });
      if (!invoice) {
        // Has to come before `create`: it throws when the user turns back, and then nothing has
        // been sent.
        await checkMeanwhile(form);
        // The body carries what is saved; the second argument adds readable names, looked up from
        // the lists on the screen. A department that isn't in the list goes without a name.
        const made = await invoicingService.create(body, {
          patientName: form.patient?.patientName,
          veltoId: form.patient?.veltoId,
          mrn: form.patient?.mrn,
          dateOfBirth: form.patient?.dateOfBirth,
          departmentName: places.find(({ value }) => value === form.department)?.label,
          doctorName: form.doctor?.name,
        });
        // Gives `Invoice 1042 created`, or `Invoice created` for one that is still local, whose
        // number isn't final.
        return ['Invoice', !made._isLocal && made.invoiceNumber, 'created'].filter(Boolean).join(' ');
      }
      await invoicingService.update(invoice.id, body);
      return `Invoice ${invoiceLabel(invoice)} saved`;
    },
    meanwhile: invoice && {
      // Reads the record again through the same `readInvoice` and turns it into a draft, so that
      // both sides of the comparison have the same shape and the same filled-in insurer.
      read: async () => {
        const now = invoiceDraftOf(await readInvoice(invoice), getTaxRate());
        // Pictures of a patient get another address each time.
        const isSame = now.patient?._id === first.patient?._id;
        // With the same patient, the object from the start is put back and no difference shows.
        // With another patient the new one stays, since that is a real change.
        return { ...now, ...(isSame && { patient: first.patient }) };
      },
      parts: invoiceParts({
        // Turns ids into the labels that the user knows. An id that isn't among the loaded choices
        // is shown as it is.
        visit: id => choices.flatMap(({ items }) => items).find(({ value }) => value === id)?.label ?? id,
        department: code => places.find(({ value }) => value === code)?.label ?? code,
      }),
    },
    done: text => text,
    failed: 'Failed to save invoice. Please try again.',
    // Returns whether the failure left the outcome unclear. If it is clear, the previewed number
    // is fetched again, as somebody else may have taken it.
    onFailed: error => {
      const isUnclear = unclear.onFailed(error);
      if (!isUnclear) void number.reload();
      return isUnclear;
    },
    onDone: onSaved,
  });
  const { values, change, field } = draft;
  const { patient } = values;
  // An invoice may name its doctor by the record alone, and never with a fee.
  const doctor = doctors.data?.find(({ id }) => id === values.doctor?.id) ?? values.doctor;

  const visits = useLoaded({
    choice: [patient?._id],
    when: patient !== null,
    // `patient` is certain here, because the load waits for one.
    load: signal => loadVisits(patient!, signal),
  });
  // What stands on the visit's account becomes an invoice of its own: typed here as well, it would be billed twice.
  const charged = useLoaded({
    choice: [values.encounterId],
    when: isNew && values.encounterId !== '',
    // Runs for a new invoice with a visit chosen, and again whenever that visit changes.
    load: signal => loadCharged(values.encounterId, signal),
  });
  // Serves three purposes: the warnings above the lines, the check for an earlier consultation,
  // and the starting point from which `checkMeanwhile` tells new invoices from old.
  const billed = useLoaded({
    choice: [patient?._id],
    when: isNew && patient !== null,
    load: signal => invoicesOf(patient, signal),
  });
  // An empty id matches nothing. Otherwise invoices without a visit could all seem to belong to a
  // form that has none chosen yet.
  const billsOf = (encounterId: string) =>
    (billed.data ?? []).filter(each => encounterId !== '' && each.encounterId === encounterId);
  // Doctor and lines go into one change, so the lines never stand beside the previous doctor's
  // choice.
  const chooseDoctor = (doctor: BillingDoctorEntry | null) =>
    change({ doctor, lineItems: withConsultation(values.lineItems, doctor) });
  /** A colleague may have billed the same visit while this was written. */
  const checkMeanwhile = async ({ patient, encounterId }: InvoiceDraft) => {
    // Without a first list every invoice would look new, and the question would be asked for old
    // ones.
    if (!billed.data) return;
    const known = new Set(billed.data.map(({ id }) => id));
    // If A and B were known and C has appeared, C counts when it names the same visit, or when
    // either side names none. C for another visit passes. A failed read counts as nothing new, so
    // it doesn't hold up the saving.
    const other = (await invoicesOf(patient).catch(() => [])).find(
      each => !known.has(each.id) && (!each.encounterId || !encounterId || each.encounterId === encounterId),
    );
    if (!other) return;
    const isMeant = await prompt.confirm({
      title: `Another invoice for ${patient?.patientName}?`,
      message: `${invoiceLabel(other)} was made while you wrote this one: ${billedText(other)}.`,
      confirmLabel: 'Create this one, too',
      cancelLabel: 'Go back',
    });
    if (isMeant) return;
    // Loads the list anew, so that the other invoice shows among the warnings and is known at the
    // next attempt, which then isn't stopped by it again.
    void billed.reload();
    // Throwing is what keeps `create` from running; a plain return would mean going ahead.
    throw new Error(`Nothing was saved, since ${invoiceLabel(other)} was made meanwhile.`);
  };
  /** The visit whose consultation is to be billed, once it is known that it was not billed or charged before. */
  const unpaidVisit = useRef('');
  /** A visit brings its department and doctor along; one that comes by itself replaces nobody's choice. */
  const chooseVisit = (visit: VisitOption | undefined, encounterId = visit?.id ?? '', byItself = false) => {
    // Picked by hand, a visit replaces department and doctor. Coming by itself, it fills just what
    // is empty: with a department already chosen and no doctor, only the doctor is set.
    const mayFill = (chosen: unknown) => !byItself || !chosen;
    // A visit names its department in words, so the match goes by label; the doctor below is found
    // by id or by name. Without a match the field stays as it was.
    const place = departments.data?.find(({ label }) => visit && isSameText(label, visit.department));
    const doctor = doctors.data?.find(
      each => visit && (each.id === visit.doctorId || isSameText(each.name, visit.doctorName)),
    );
    const isDoctors = doctor !== undefined && mayFill(values.doctor);
    // A consultation is due only if the visit brought its doctor. Any other choice empties the
    // ref, so one due for an earlier visit can't be added to this one.
    unpaidVisit.current = isDoctors ? encounterId : '';
    // Parts that don't apply spread as nothing and leave their fields alone. Clearing the visit
    // therefore keeps department and doctor.
    change({
      encounterId,
      ...(place && mayFill(values.department) && { department: place.value }),
      ...(isDoctors && { doctor }),
    });
  };
  // Both answers are needed. An empty list of invoices counts as known, but a missing one doesn't,
  // and no consultation is added on a guess.
  const isAccountKnown = values.encounterId !== '' && Boolean(billed.data && charged.data);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when all that was billed and charged for a visit is there
  useEffect(() => {
    // The ref has to name the visit now chosen; an answer that comes for anything else adds no
    // line.
    if (!isAccountKnown || unpaidVisit.current !== values.encounterId) return;
    // Emptied before the decision, so that the line is offered once and doesn't come back after
    // the user has removed it.
    unpaidVisit.current = '';
    // Nobody pays twice for having been seen once.
    const isBilled = charged.data?.hasConsultation || billsOf(values.encounterId).some(billsConsultation);
    // Runs after the visit's change has rendered, so `doctor` is already the one that the visit
    // brought.
    if (!isBilled) change({ lineItems: withConsultation(values.lineItems, doctor) });
  }, [isAccountKnown, values.encounterId]);
  // The id of the patient whose newest visit is still to be filled in. It starts empty, which is
  // why opening an invoice never replaces its visit.
  const awaited = useRef('');
  const choosePatient = (chosen: BillingPatient | null) => {
    awaited.current = chosen?._id ?? '';
    // The visit belongs to the patient before and has to go. Contact and insurer are replaced even
    // by empty text, or the new patient would be billed with somebody else's policy.
    change({
      patient: chosen,
      encounterId: '',
      contactNumber: chosen?.phoneNumber ?? '',
      insuranceProvider: chosen?.insuranceProvider ?? '',
      insurancePolicyNumber: chosen?.insurancePolicyNumber ?? '',
    });
  };
  // Whoever is picked is most often billed for the newest visit; an opened invoice keeps its own.
  const newest = visits.data?.[0];
  // Departments and doctors must have come, because `chooseVisit` looks its matches up in them.
  // For earlier invoices a failure is enough to go on, as the form warns of that itself.
  const isReady =
    departments.data !== undefined &&
    doctors.data !== undefined &&
    (billed.data !== undefined || Boolean(billed.error));
  const isAwaited = isReady && patient !== null && newest !== undefined && awaited.current === patient._id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the visits of a newly picked patient are there
  useEffect(() => {
    if (!isAwaited) return;
    // Emptied first, so the visit is filled in once per picked patient.
    awaited.current = '';
    chooseVisit(newest, newest.id, true);
  }, [isAwaited]);

  const setInvoiceDate = (invoiceDate: string) => {
    // The due date moves along only when it would fall before the invoice date: due on the 10th,
    // an invoice moved to the 15th is due on the 15th, while one moved to the 5th stays due on the
    // 10th. An empty due date stays empty.
    const isLater = values.dueDate !== '' && invoiceDate > values.dueDate;
    change({ invoiceDate, ...(isLater && { dueDate: invoiceDate }) });
  };
  // A package becomes a single line with the package's own price. Its components go along with
  // description and quantity but no price, so they add nothing to the total.
  const addPackage = ({ name, price, code, components }: ServicePackage) => {
    const line = { ...emptyLine('other'), description: name, unitPrice: price };
    const included = components.map(({ description, quantity }) => ({ description, quantity }));
    // The lines so far pass through `filledLines` first, and the package is put after them.
    change({
      lineItems: [
        ...filledLines(values.lineItems),
        { ...line, known: { serviceCode: code, components: included } },
      ],
    });
    setPicksPackage(false);
  };

  // The visit that the invoice was saved with, which may be missing from the visits loaded; a new
  // invoice has none.
  const saved = invoice?.encounterId
    ? { id: invoice.encounterId, type: visitKind(invoice.encounterType) }
    : undefined;
  // The saved visit is offered only while the invoice's own patient is chosen, since it would be
  // wrong for anybody else.
  const choices = visitChoices(
    visits.data ?? [],
    saved && patient?._id === invoice?.patientId ? saved : undefined,
  );
  const places = departments.data ?? [];
  // A saved department may be gone from the list, or the list may not be there yet. It then gets
  // an option of its own further down, or the field would look empty although a value is set.
  const isOldPlace = values.department !== '' && !places.some(({ value }) => value === values.department);
  // Reckoned from the draft at each render, so the total follows every change to lines or
  // percentages.
  const totals = billTotals(values.lineItems, values.discountPercentage, values.taxPercentage);
  // Decides just whether the insurer's fields are shown: `choosePatient` fills two of them
  // whatever the payment method is.
  const isInsured = values.paymentMethod === 'insurance';
  const percentage = (name: 'discountPercentage' | 'taxPercentage', label: string) => (
    <NumberField label={label} unit="%" {...field(name)} />
  );

  return (
    <>
      <PageHeader
        title={isNew ? 'New invoice' : `Edit invoice ${invoiceLabel(invoice)}`}
        detail={isNew ? number.data && `Will be ${number.data}` : invoice.patientName}
        back={back(() => draft.leave(onClose))}
      />
      <InlineForm draft={draft} submit={isNew ? 'Create invoice' : 'Save invoice'} onClose={onClose}>
        {unclear.hint}
        <div className="bl-form">
          <PageCard title="Patient and visit">
            <div className="bl-fields">
              <div className="bl-wide">
                <PatientEncounterPicker
                  label="Patient"
                  required
                  {...field('patient')}
                  onChange={choosePatient}
                />
              </div>
              <Select
                className="bl-wide"
                label="Visit / Admission No."
                placeholder={
                  !patient
                    ? 'Select a patient first'
                    : visits.loading
                      ? 'Loading visits…'
                      : choices.length === 0 && !visits.error
                        ? 'No visits found'
                        : 'Select visit or admission…'
                }
                error={visits.error ? 'The visits could not be loaded.' : undefined}
                disabled={!patient || visits.loading}
                data={choices}
                clearable
                searchable
                nothingFoundMessage="This patient has no recorded activity"
                value={values.encounterId || null}
                onChange={id => {
                  // A choice made by hand ends the waiting; otherwise the newest visit could still
                  // arrive and replace it.
                  awaited.current = '';
                  // The id is passed on its own because the saved visit may not be among those
                  // loaded: it is then kept, though it brings no department or doctor. Clearing
                  // the field gives null, which becomes an empty id.
                  chooseVisit(
                    visits.data?.find(visit => visit.id === id),
                    id ?? '',
                  );
                }}
              />
              <Select
                label="Department"
                placeholder={departments.error ? 'Could not be loaded' : 'Choose'}
                data={
                  isOldPlace
                    ? [
                        { value: values.department, label: invoice?.departmentName || values.department },
                        ...places,
                      ]
                    : places
                }
                searchable
                clearable
                {...field('department')}
                value={values.department || null}
              />
              <DoctorFeePicker
                label="Prescribing doctor"
                {...field('doctor')}
                value={doctor}
                onChange={chooseDoctor}
              />
              <DateInput
                label="Invoice date"
                max=""
                description={isNew ? 'Today when left empty' : undefined}
                inputWrapperOrder={['label', 'input', 'description', 'error']}
                {...field('invoiceDate')}
                onChange={event => setInvoiceDate(event.target.value)}
              />
              <DateInput
                label="Due date"
                max=""
                min={values.invoiceDate || (isNew ? today() : undefined)}
                description={isNew ? 'The invoice date when left empty' : undefined}
                inputWrapperOrder={['label', 'input', 'description', 'error']}
                {...field('dueDate')}
              />
            </div>
          </PageCard>
          <PageCard title="Services">
            {charged.data !== undefined && charged.data.chargesCount > 0 && (
              <Alert color="yellow" mb="md" role="status">
                {formatMoney(charged.data.totalAmount)} of this visit is charged already and not billed yet.
                “Charges” makes the invoice for it; write here only what is missing there.
              </Alert>
            )}
            {isNew && [billed, charged].some(each => each.error && !each.data) && (
              <Alert color="yellow" mb="md" role="status">
                What was billed or charged before could not be loaded: look at the patient's invoices, or this
                visit may be billed twice.
              </Alert>
            )}
            {billsOf(values.encounterId).map(bill => (
              <Alert key={bill.id} color="yellow" mb="md" role="status">
                <Anchor component="button" type="button" onClick={() => draft.leave(() => onOpen(bill))}>
                  {invoiceLabel(bill)}
                </Anchor>{' '}
                of {formatDay(dateOnly(bill.invoiceDate as DateValue))} bills this visit already (
                {billedText(bill)}).
              </Alert>
            ))}
            <LineEditor
              dated
              lines={values.lineItems}
              onChange={lineItems => change({ lineItems })}
              doctor={doctor}
              error={field('lineItems').error}
              tools={
                <Button variant="default" size="xs" onClick={() => setPicksPackage(true)}>
                  Add a package
                </Button>
              }
            />
          </PageCard>
          <div className="bl-halves">
            <PageCard title="Payment terms">
              <div className="bl-fields">
                <Select
                  label="Payment method"
                  placeholder="Not agreed yet"
                  data={INVOICE_PAYMENT_METHODS.options}
                  clearable
                  {...field('paymentMethod')}
                  value={values.paymentMethod || null}
                />
                <TextInput label="Contact number" {...field('contactNumber')} />
                {isInsured && (
                  <>
                    <TextInput label="Insurance provider" {...field('insuranceProvider')} />
                    <TextInput label="Policy number" {...field('insurancePolicyNumber')} />
                    <MoneyInput label="Coverage" {...field('insuranceCoverage')} />
                  </>
                )}
                <Textarea className="bl-wide" label="Notes" autosize minRows={2} {...field('notes')} />
              </div>
            </PageCard>
            <PageCard title="Total">
              <div className="bl-fields">
                {percentage('discountPercentage', 'Discount')}
                {percentage('taxPercentage', 'Tax')}
              </div>
              <BillTotals totals={totals} />
            </PageCard>
          </div>
        </div>
      </InlineForm>
      {picksPackage && <PackagePickerModal onSelect={addPackage} onClose={() => setPicksPackage(false)} />}
    </>
  );
}
