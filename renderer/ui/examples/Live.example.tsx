import { liveChannel } from '#core/live/liveChannel';
import { LiveSign } from '#ui/data/LiveSign';
import { Loaded } from '#ui/data/Loaded';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';

// In a subsystem's `services`, beside the calls of the same resource.
const bedNews = liveChannel('/bed-management', ['bed:assigned', 'bed:released']);

const listFreeBeds = async () => ['Bed 4', 'Bed 7'];

/** Loads, and follows what others do: anew after each event, regularly while the channel is down. */
export function LiveExample() {
  const beds = useLoaded({ load: listFreeBeds });
  const live = useLive(bedNews, { refresh: beds.reload });
  return (
    <div style={{ padding: 20 }}>
      <PageHeader title="Free beds" detail={<LiveSign of={live} />} />
      <PageCard>
        <Loaded from={beds} failed="The beds could not be loaded." empty="No bed is free">
          {rows => rows.join(', ')}
        </Loaded>
      </PageCard>
    </div>
  );
}
