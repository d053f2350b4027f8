// What the frames of all dashboards show of a subsystem; without it they do without.
import '#areas/nursing/shared/pendingTaskCount';
