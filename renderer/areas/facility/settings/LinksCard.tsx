/*
 * Shows which pharmacy and which laboratory the facility is linked with, and lets the user change
 * them. Linking goes through one dialog for both kinds; its link function calls the service and
 * then sets the new party on the card without loading it again. After a pharmacy is linked,
 * prescriptions still waiting elsewhere are looked up and offered for return, one line for each
 * place. Unlinking a pharmacy opens a panel below its line, which reports back when it is done.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { LoadFailed } from '#ui/data/Loaded';
import { useAnswered } from '#ui/data/useAnswered';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import {
  facilitySettingsService,
  UNROUTED_PHARMACY_ID,
  type WaitingPrescriptions,
  waitingOutside,
} from '../services/facilitySettingsService';
import { type FacilityLinkTarget, LinkPartnerDialog } from './LinkPartnerDialog';
import { Setting, SettingList, useSettingSave } from './Setting';
import { returnedText } from './settingsRules';
import { UnlinkPharmacy } from './UnlinkPharmacy';

/** The laboratory's own name where its list has it; who is linked is known all the same. */
async function loadLaboratory(facilityId: string, signal: AbortSignal) {
  // The id is what decides whether there is a link. Without one the list of laboratories is not
  // requested, and null says that none is chosen.
  const id = await facilitySettingsService.getDefaultLaboratoryId(facilityId, signal);
  if (!id) return null;
  // A failed list counts as an empty one, since it is needed for the name and not for the link.
  // With id "L7" and no list, the result is L7 under the name "Linked Laboratory", not a failed
  // load.
  const all = await facilitySettingsService.getAllLaboratories(signal).catch(() => []);
  return all.find(each => each.id === id) ?? { id, name: 'Linked Laboratory' };
}

interface WaitingOfferProps {
  of: WaitingPrescriptions;
  onDone: () => void;
}

/** After another pharmacy was linked: what was written before does not go there by itself. */
function WaitingOffer({ of: { pharmacyId, pharmacyName, movable }, onDone }: WaitingOfferProps) {
  // Holds the state of the return for this one place. Once it is done, the count, the hint and the
  // "Return to prescribers" button go, so it cannot be run a second time from here, and "Leave
  // them" turns into "Close".
  const back = useSettingSave(
    async () => {
      // Gives back counts of what was really returned. They are worded against movable, the number
      // offered beforehand, because the two may differ by then.
      const counts = await facilitySettingsService.returnWaitingPrescriptions(pharmacyId);
      return `Done${returnedText(counts, movable)}`;
    },
    { failed: 'The prescriptions could not be returned.' },
  );
  // Prescriptions that were never routed have a reserved id instead of a pharmacy. For the others
  // a missing name still reads well: "at City Pharmacy" with a name, "at another pharmacy"
  // without.
  const place =
    pharmacyId === UNROUTED_PHARMACY_ID ? 'for no pharmacy' : `at ${pharmacyName || 'another pharmacy'}`;
  return (
    <Setting
      name={
        back.done
          ? `Prescriptions ${place}`
          : `${counted(movable, 'prescription waits', 'prescriptions wait')} ${place}`
      }
      hint={!back.done && 'Nobody at the linked pharmacy sees them'}
      save={back}
    >
      <Button size="xs" variant="default" disabled={back.busy} onClick={onDone}>
        {back.done ? 'Close' : 'Leave them'}
      </Button>
      {!back.done && (
        <Button size="xs" variant="default" loading={back.busy} onClick={() => back.run()}>
          Return to prescribers
        </Button>
      )}
    </Setting>
  );
}

/** Where prescriptions and samples of the facility go by themselves. */
export function LinksCard({ facilityId }: { facilityId: string }) {
  // Both opens the dialog and says for which kind; undefined means it is closed.
  const [linking, setLinking] = useState<FacilityLinkTarget['kind']>();
  const [isUnlinking, setUnlinking] = useState(false);
  // Success texts by kind. Each call replaces the whole object, so a new outcome for the pharmacy
  // also clears an older one for the laboratory.
  const [said, setSaid] = useState<Partial<Record<FacilityLinkTarget['kind'], string>>>({});
  // Places where earlier prescriptions still wait. Filled after a pharmacy is linked; closing an
  // offer takes out that very entry and leaves the others.
  const [outside, setOutside] = useState<WaitingPrescriptions[]>([]);
  const pharmacy = useLoaded({
    choice: [facilityId],
    // Undefined is turned into null to keep two cases apart: undefined data with an error is a
    // failed load, while null is the answer that no pharmacy is linked.
    load: async signal => (await facilitySettingsService.getLinkedPharmacy(facilityId, signal)) ?? null,
    changes: ['linked-pharmacy'],
  });
  const laboratory = useLoaded({
    choice: [facilityId],
    load: signal => loadLaboratory(facilityId, signal),
    changes: ['default-laboratory'],
  });
  // The second value sets the answer by hand. It is used after linking and unlinking, so the line
  // changes without waiting for another load.
  const [linkedNow, pharmacyLinked] = useAnswered(pharmacy);
  const [testsNow, laboratoryLinked] = useAnswered(laboratory);
  // Requested while the dialog is open for a pharmacy, not when the card appears. The list of
  // laboratories below follows the same rule.
  const pharmacies = useLoaded({
    load: signal => facilitySettingsService.getPharmacies(signal),
    when: linking === 'pharmacy',
  });
  const laboratories = useLoaded({
    load: signal => facilitySettingsService.getAllLaboratories(signal),
    when: linking === 'laboratory',
  });

  // Runs as the save of the dialog. Errors from the two link requests are not caught here, so they
  // reach the dialog, which stays open, and nothing on the card has changed by then.
  const link = async (
    { kind, id, name }: FacilityLinkTarget,
    account: { email: string; password: string },
  ) => {
    if (kind === 'laboratory') {
      await facilitySettingsService.linkLaboratory(facilityId, id, account);
      laboratoryLinked({ id, name });
      setSaid({ laboratory: 'Laboratory linked successfully' });
      return;
    }
    await facilitySettingsService.linkPharmacy(facilityId, id, account);
    // The link already stands at this point, so a failure to read what is waiting must not be told
    // as a failed link. It becomes undefined, which is kept apart from an empty list: empty means
    // that nothing waits elsewhere, undefined that it is not known, and the text below says so.
    const waiting = await facilitySettingsService
      .getWaitingPrescriptions()
      .then(waitingOutside, () => undefined);
    // Replaces the offers of an earlier link, also with none when the lookup failed.
    setOutside(waiting ?? []);
    pharmacyLinked({ id, name });
    setSaid({
      pharmacy: waiting
        ? 'Pharmacy linked successfully'
        : 'Pharmacy linked successfully. Whether earlier prescriptions still wait elsewhere could not be loaded.',
    });
  };
  // The last success text is cleared first, so that it does not stand beside a new attempt.
  const open = (kind: FacilityLinkTarget['kind']) => {
    setSaid({});
    setLinking(kind);
  };
  // Gives Setting the outcome in the shape it takes from a save. The error stays empty because a
  // failed link is told in the dialog.
  const outcome = (kind: FacilityLinkTarget['kind']) => ({ error: '', done: said[kind] ?? '' });
  // Null becomes undefined, since the dialog takes the linked party as an optional prop.
  const linked = linkedNow ?? undefined;
  const tests = testsNow ?? undefined;
  return (
    <PageCard title="Linked pharmacy and laboratory">
      <SettingList>
        {pharmacy.data === undefined && pharmacy.error ? (
          <li>
            <LoadFailed
              what="The linked pharmacy could not be loaded."
              error={pharmacy.error}
              onRetry={pharmacy.reload}
              busy={pharmacy.refreshing}
            />
          </li>
        ) : (
          <Setting
            name={pharmacy.loading ? 'Pharmacy' : (linked?.name ?? 'No pharmacy is linked')}
            hint={
              linked
                ? 'Prescriptions go there by themselves'
                : !pharmacy.loading && 'Prescriptions go nowhere'
            }
            save={outcome('pharmacy')}
            below={
              isUnlinking &&
              linked && (
                <UnlinkPharmacy
                  key={linked.id}
                  facilityId={facilityId}
                  pharmacy={linked}
                  onKeep={() => setUnlinking(false)}
                  onUnlinked={text => {
                    setUnlinking(false);
                    setSaid({ pharmacy: text });
                    // Null records that no pharmacy is linked. The line then says so, and its
                    // button turns from "Unlink…" back into "Link a pharmacy…".
                    pharmacyLinked(null);
                  }}
                />
              )
            }
          >
            {linked ? (
              <Button
                size="xs"
                variant="default"
                disabled={isUnlinking}
                onClick={() => {
                  setSaid({});
                  setUnlinking(true);
                }}
              >
                Unlink…
              </Button>
            ) : (
              <Button
                size="xs"
                variant="default"
                disabled={pharmacy.loading}
                onClick={() => open('pharmacy')}
              >
                Link a pharmacy…
              </Button>
            )}
          </Setting>
        )}
        {outside.map(each => (
          <WaitingOffer
            key={each.pharmacyId}
            of={each}
            onDone={() => setOutside(rows => rows.filter(row => row !== each))}
          />
        ))}
        {laboratory.data === undefined && laboratory.error ? (
          <li>
            <LoadFailed
              what="The default laboratory could not be loaded."
              error={laboratory.error}
              onRetry={laboratory.reload}
              busy={laboratory.refreshing}
            />
          </li>
        ) : (
          <Setting
            name={laboratory.loading ? 'Laboratory' : (tests?.name ?? 'No laboratory is chosen')}
            hint={
              tests
                ? 'Samples go there unless somebody chooses another'
                : !laboratory.loading && 'Each order asks for a laboratory'
            }
            save={outcome('laboratory')}
          >
            <Button
              size="xs"
              variant="default"
              disabled={laboratory.loading}
              onClick={() => open('laboratory')}
            >
              {tests ? 'Change…' : 'Choose…'}
            </Button>
          </Setting>
        )}
      </SettingList>
      {linking && (
        <LinkPartnerDialog
          kind={linking}
          offered={linking === 'pharmacy' ? pharmacies : laboratories}
          linked={linking === 'pharmacy' ? linked : tests}
          link={link}
          onClose={() => setLinking(undefined)}
        />
      )}
    </PageCard>
  );
}
