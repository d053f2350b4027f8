/*
 * Shows the shifts on offer and lets the person say yes to one. A click goes to ask, which puts a
 * question, and on a yes to take, which runs accept and reloads. What a yes means depends on the
 * offer's mode: under admin_pick it records interest, otherwise the first to accept gets the
 * shift, and labels, question and closing message follow isPicked. With words and focused, a
 * caller can bring its own phrasing and have one row marked.
 */
import { Button, Text } from '@mantine/core';
import { ApiError, statusOf } from '#core/http/ApiError';
import { inside, listOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { type OpenShiftOffer, rosterService } from '../../services/rosterService';
import { withReasons } from './rosterRefusals';
import { ShiftLine } from './ShiftLine';
import { dateLabel, shiftTimes } from './shiftRules';

/** What a yes means: a manager may choose among all who give one. */
const isPicked = ({ mode }: OpenShiftOffer) => mode === 'admin_pick';

/** How somebody is asked before they take a shift that goes to whoever accepts first, and what they hear then. */
export interface TakingWords {
  message: string;
  label: string;
  done: string;
}

const FIRST_COME: TakingWords = {
  message: 'The first person to accept gets it. It goes straight onto your roster.',
  label: 'Take the shift',
  done: 'The shift is yours.',
};

/**
 * Also serves as a marker: accept throws it and take compares the reason with it, so both have to
 * use this constant.
 */
const TAKEN = 'Someone else took that shift first.';

/**
 * Resolves to the sentence shown on success. A 409 has two meanings: with violations in its data
 * it is passed on as it came, and with none it means that somebody else was quicker.
 */
async function accept(offer: OpenShiftOffer, done: string): Promise<string> {
  try {
    await withReasons(() => rosterService.acceptOpenShift(offer.offerId));
  } catch (error) {
    // Rules that speak against it come with the same status.
    if (statusOf(error) !== 409 || listOf(inside(inside(error).data).violations).length > 0) throw error;
    // The text goes into the message and the data alike, so that failed can recognise it whichever
    // of the two the reason is read from.
    throw new ApiError(TAKEN, { status: 409, data: { message: TAKEN } });
  }
  return isPicked(offer) ? 'Your interest is recorded.' : done;
}

interface OpenShiftsProps {
  offers: LoadedState<OpenShiftOffer[]>;
  reload: () => Promise<void>;
  /** The offer that was chosen elsewhere. */
  focused?: string;
  /**
   * Applies to offers that go to the first who accepts; those that a manager picks from keep their
   * fixed words.
   */
  words?: TakingWords;
}

/** Shifts that somebody has yet to work, and that this person could. */
export function OpenShifts({ offers, reload, focused, words = FIRST_COME }: OpenShiftsProps) {
  const prompt = usePrompt();
  const take = useAction((offer: OpenShiftOffer) => accept(offer, words.done), {
    reload: { reload },
    // accept has already made the whole sentence, fit for the mode of the offer.
    done: said => said,
    // TAKEN stands without a prefix. Another reason, such as "Too little rest", becomes "Could not
    // take it: Too little rest", and an empty one ends in "unexpected error".
    failed: reason => (reason === TAKEN ? TAKEN : `Could not take it: ${reason || 'unexpected error'}`),
  });
  // Nothing is sent before the answer: the person has to know first whether a yes puts the shift
  // on their roster or only makes them one of several to choose from.
  const ask = async (offer: OpenShiftOffer) => {
    const picked = isPicked(offer);
    const isSure = await prompt.confirm({
      title: `Take the ${offer.shiftLabel || 'offered'} shift on ${dateLabel(offer.shiftDate)}?`,
      message: picked
        ? 'A manager picks from everyone who says yes. You will be told if it is yours.'
        : words.message,
      confirmLabel: picked ? 'I can work it' : words.label,
    });
    if (isSure) await take.run(offer);
  };
  // Undefined and not 0 while there is no data or onlyOwn is set, so the title gives no number
  // that may be wrong.
  const count = offers.data && !offers.onlyOwn ? offers.data.length : undefined;
  return (
    <PageCard title="Open shifts" count={count} flush>
      <ActionError of={take} m="sm" />
      <Loaded
        from={offers}
        failed="The open shifts could not be loaded."
        empty={
          <Text size="sm" c="gray.7" p="md">
            No shift is offered to you at the moment.
          </Text>
        }
      >
        {rows => (
          <SteadyList className="mys-list" aria-label="Open shifts">
            {rows.map(offer => (
              <ShiftLine
                key={offer.offerId}
                marked={offer.offerId === focused}
                day={offer.shiftDate}
                shift={[offer.shiftLabel || 'Shift', shiftTimes(offer)].filter(Boolean).join(' ')}
                under={[
                  offer.unitName,
                  isPicked(offer)
                    ? 'A manager picks from everyone who says yes'
                    : 'The first to accept gets it',
                ]
                  .filter(Boolean)
                  .join(' · ')}
              >
                {offer.isAccepted ? (
                  <Tag color="info">You said yes</Tag>
                ) : (
                  <Button
                    size="xs"
                    variant="default"
                    disabled={take.busy}
                    loading={take.running?.[0].offerId === offer.offerId}
                    onClick={() => void ask(offer)}
                  >
                    {isPicked(offer) ? 'I can work it' : words.label}
                  </Button>
                )}
              </ShiftLine>
            ))}
          </SteadyList>
        )}
      </Loaded>
    </PageCard>
  );
}
