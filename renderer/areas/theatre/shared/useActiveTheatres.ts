import { useLoaded } from '#ui/data/useLoaded';
import { operatingTheatresService, THEATRES } from '../services/operatingTheatresService';

/** The theatres that can be booked, for a `Select`; what a copy of this device says of them is no offer. */
export function useActiveTheatres() {
  const theatres = useLoaded({
    load: signal => operatingTheatresService.getTheatres({}, signal),
    changes: [THEATRES],
  });
  const options = (theatres.data ?? [])
    .filter(({ status }) => status === 'active')
    .map(({ _id, name }) => ({ value: _id, label: name || 'Unnamed Theatre' }));
  const isAway = theatres.fromCache || Boolean(theatres.error && !theatres.data);
  return { options: isAway ? [] : options, isAway, loading: theatres.loading };
}
