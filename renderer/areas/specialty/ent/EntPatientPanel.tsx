/*
 * Loads one patient's ENT record and shows it in three views, with a hidden choice kept in local
 * state rather than in the record. Everything below the loader draws from the same loaded data:
 * the tabs, the forms and the printout that the PDF is made from. A save in a child comes back
 * through a callback that reloads the record and tells the parent. Changes of view first ask
 * whether unsaved input may be left. The cancer card in the examination view runs its own load for
 * the referral, so it is refreshed apart from the record.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { referralStatusStyle } from '#areas/referrals/vocabulary';
import { formatDay, today } from '#core/kit/dates';
import { getFacilityName } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { mayLeave } from '#ui/dialogs/unsaved';
import { savePdf } from '#ui/files/pdf';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { oncologyReferralState } from '../shared/oncologyReferral';
import { ReferToOncologyDialog } from '../shared/ReferToOncologyDialog';
import { useOncologyPathway } from '../shared/useOncologyPathway';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { ListForSurgeryForm } from '../surgery/ListForSurgeryForm';
import { SurgicalWaitlist } from '../surgery/SurgicalWaitlist';
import { isOnList } from '../surgery/waitlistRecords';
import { EntClinicalRecordPrintout } from './EntClinicalRecordPrintout';
import { EntExaminationPanel } from './EntExaminationPanel';
import { type EntExamRecord, type EntPatientData, entCatalogueOf, entPatientOf } from './entRecords';
import { referralReason, standingFlags } from './examRules';
import { HearingTests } from './HearingTests';
import '../shared/clinic-panel.css';
import './ent.css';

/**
 * These values are both the tab options and the conditions that pick what is rendered, so a
 * further view needs an entry here, an option in the tabs and a branch below them.
 */
type View = 'hearing' | 'examination' | 'waiting';

/**
 * Gives the later day of the two latest tests, or undefined when neither exists. Each day is cut
 * to ten characters and missing ones drop out through the empty array. The sort compares text,
 * which is right only while days are written year first: 2024-02-28T09:00 and 2024-03-05 become
 * 2024-02-28 and 2024-03-05, and the last one wins.
 */
const newestTest = ({ latest, latestTympanogram }: EntPatientData) =>
  [latest?.testedOn, latestTympanogram?.testedOn]
    .flatMap(day => day?.slice(0, 10) || [])
    .sort()
    .at(-1);

/** What the ear, nose and throat clinic keeps of one patient. */
export function EntPatientPanel({ departmentId, enrolment, canEdit, onChanged }: SpecialtyPanelProps) {
  // The pair serves twice: as the leading arguments of the patient calls and as the dependencies
  // of the record's load. As a fixed tuple it can be spread into those calls, so its order must
  // stay department first, then enrolment.
  const of = [departmentId, enrolment._id] as const;
  const record = useSpecialtyLoad(
    async signal => entPatientOf(await departmentWorkspaceService.entPatient(...of, undefined, signal)),
    of,
  );
  // Depends on the department alone, not on the patient. The loader below waits for the record and
  // not for this, so the printout may be rendered while the catalogue's data is still undefined.
  // The examination panel gets the whole load instead of just its data.
  const catalogue = useSpecialtyLoad(
    async signal =>
      entCatalogueOf(await departmentWorkspaceService.entExamCatalogue(departmentId, undefined, signal)),
    [departmentId],
  );
  const [view, setView] = useState<View>('hearing');
  // Matters only in the waiting view and only for somebody who can edit; there it swaps the button
  // for the listing form.
  const [isListing, setIsListing] = useState(false);
  const paper = useRef<HTMLDivElement>(null);
  // The loaded data comes in as an argument, because this hook stands outside the loader, where
  // the record may not have arrived. A falsy result of savePdf gives an empty message instead of
  // the one about success.
  const print = useAction(
    async (data: EntPatientData) => {
      // The register number and the newest test day make the name, for example 12-2024-03-05.pdf
      // for register number 12. Without a number it starts with ENT, and without any test it
      // carries the day of today.
      const name = `${enrolment.deptRegNo || 'ENT'}-${newestTest(data) ?? today()}.pdf`;
      // The non-null assertion rests on the layout below: the printout is rendered in every view,
      // in the same branch as the button that starts this. Moving it into one view would leave the
      // ref empty in the others.
      return savePdf(name, paper.current!, {
        title: 'ENT Clinical Record',
        // Sheets part: each says whose it is.
        foot: [patientName(enrolment), enrolment.mrn].filter(Boolean).join(' · '),
      });
    },
    { done: isSaved => (isSaved ? 'ENT record saved.' : ''), failed: 'Could not save the PDF.' },
  );
  // For children whose save changes the record itself. The reload is not awaited, so the parent is
  // told at once. The waiting list is given the record to reload and the parent's callback
  // separately.
  const saved = () => {
    void record.reload();
    onChanged();
  };
  const choose = async (next: View) => {
    // Must come before both state changes: when leaving is refused, the tab, which is controlled
    // by the view, stays where it was and a half-filled form stays open.
    if (!(await mayLeave())) return;
    // Without this, coming back to the waiting list would open the listing form again instead of
    // the button.
    setIsListing(false);
    setView(next);
  };
  return (
    <Loaded from={record} failed="The ENT record could not be loaded.">
      {data => (
        <div className="cl-stack">
          <div className="en-views">
            <ViewTabs
              label="Views of the record"
              value={view}
              onChange={choose}
              options={[
                { value: 'hearing', label: 'Hearing tests' },
                { value: 'examination', label: 'Examination' },
                { value: 'waiting', label: 'Waiting list', count: data.waitlist.filter(isOnList).length },
              ]}
            />
            <Button variant="subtle" loading={print.busy} onClick={() => void print.run(data)}>
              Save record as PDF
            </Button>
          </div>
          <ActionError of={print} />
          {view === 'hearing' && (
            <HearingTests
              departmentId={departmentId}
              enrolmentId={enrolment._id}
              canEdit={canEdit}
              data={data}
              onSaved={saved}
            />
          )}
          {view === 'examination' && (
            <>
              <HeadNeckCancer
                departmentId={departmentId}
                enrolment={enrolment}
                exams={data.exams}
                canEdit={canEdit}
                onChanged={onChanged}
              />
              <EntExaminationPanel
                departmentId={departmentId}
                enrolment={enrolment}
                canEdit={canEdit}
                data={data}
                catalogue={catalogue}
                onSaved={saved}
              />
            </>
          )}
          {view === 'waiting' && (
            <>
              {canEdit &&
                (isListing ? (
                  <ListForSurgeryForm
                    catalogue={data.listing}
                    assignedOfficerName={enrolment.assignedOfficerName}
                    add={body => departmentWorkspaceService.addToEntWaitlist(...of, body)}
                    onClose={() => setIsListing(false)}
                    onListed={saved}
                  />
                ) : (
                  <div>
                    <Button onClick={() => void mayLeave().then(may => may && setIsListing(true))}>
                      + List for surgery
                    </Button>
                  </div>
                ))}
              <SurgicalWaitlist
                patient={enrolment}
                entries={data.waitlist}
                targets={data.listing.targets}
                canEdit={canEdit}
                ownDates
                update={(entryId, patch) =>
                  departmentWorkspaceService.updateEntWaitlist(...of, entryId, patch)
                }
                reload={[record]}
                onChanged={onChanged}
                empty="Not listed for any operation."
              />
            </>
          )}
          <EntClinicalRecordPrintout
            ref={paper}
            enrolment={enrolment}
            data={data}
            catalogue={catalogue.data}
            facilityName={getFacilityName() ?? ''}
          />
        </div>
      )}
    </Loaded>
  );
}

interface HeadNeckCancerProps
  extends Pick<SpecialtyPanelProps, 'departmentId' | 'enrolment' | 'canEdit' | 'onChanged'> {
  /**
   * All exams are handed over, not just the latest, since both the standing flags and the reason
   * in the referral are worked out from them.
   */
  exams: readonly EntExamRecord[];
}

/** What speaks for a cancer, and how far an urgent referral for it has got. */
function HeadNeckCancer({ departmentId, enrolment, exams, canEdit, onChanged }: HeadNeckCancerProps) {
  const [isReferring, setIsReferring] = useState(false);
  const pathway = useOncologyPathway(departmentId, enrolment.patientId);
  // The flags decide the text before the unseen parts do: with one flag, what is still unseen is
  // not mentioned. Without flags, none unseen reads as nothing found, three unseen as nobody
  // having examined, and one or two are listed by name. The three is written out below, so it must
  // match the number of parts that standingFlags can report.
  const { flags, unseen } = standingFlags(exams);
  // Until the pathway has loaded, and after a failed first load, the department is undefined. That
  // hides the referral button, so nobody is offered a referral before it is known whether one
  // exists.
  const { department, referrals = [] } = pathway.data ?? {};
  const { state, referral } = oncologyReferralState(referrals, enrolment.patientId, department);
  // With the state none, a referral that came along is not treated as sent: its line stays hidden
  // and the button may be shown. Any other state shows its day and status and takes the button
  // away.
  const sent = state === 'none' ? undefined : referral;
  return (
    <PageCard
      title="Head and neck cancer"
      tools={
        canEdit &&
        department &&
        !sent && (
          <Button
            size="xs"
            variant={flags.length > 0 ? 'filled' : 'default'}
            color={flags.length > 0 ? 'red' : undefined}
            onClick={() => setIsReferring(true)}
          >
            Refer to Oncology
          </Button>
        )
      }
    >
      <div className="en-flags">
        {flags.length > 0 ? (
          <>
            <IconAlertTriangle size={16} aria-hidden="true" /> Red flags:{' '}
            {flags.map(({ flag, day }) => (
              <Tag key={flag} color="critical">
                {flag}, {formatDay(day)}
              </Tag>
            ))}
          </>
        ) : unseen.length === 0 ? (
          'No red flags were found.'
        ) : unseen.length === 3 ? (
          'Nobody has examined for red flags yet.'
        ) : (
          `No red flags so far. Not examined yet: ${unseen.join(', ')}.`
        )}
      </div>
      {sent && (
        <p className="en-line">
          Referred to Oncology {formatDay(sent.sentAt)}{' '}
          <Tag color={referralStatusStyle(sent.status).color}>{referralStatusStyle(sent.status).label}</Tag>
        </p>
      )}
      {Boolean(pathway.error) && !pathway.data && (
        <Alert color="yellow" mt="sm">
          Whether this patient was referred to Oncology could not be loaded.{' '}
          <Button size="compact-xs" variant="subtle" onClick={() => void pathway.reload()}>
            Try again
          </Button>
        </Alert>
      )}
      {pathway.data && !department && (
        <p className="en-line">This facility has no Oncology department to refer to.</p>
      )}
      {isReferring && department && (
        <ReferToOncologyDialog
          departmentId={departmentId}
          enrolment={enrolment}
          department={department}
          reason={referralReason(exams, flags)}
          reasonShort="Head & neck / suspected cancer"
          onClose={() => setIsReferring(false)}
          onDone={() => {
            setIsReferring(false);
            // The referral is read from the pathway and not from the patient's record, so this
            // load has to be repeated for the new referral to appear and the button to go.
            void pathway.reload();
            onChanged();
          }}
        />
      )}
    </PageCard>
  );
}
