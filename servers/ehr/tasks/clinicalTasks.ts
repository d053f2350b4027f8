import { routes } from '#servers/kit/routes';
import { clinicalTasks } from '#servers/sample/wardWork';

export default routes(ehr => {
  ehr.resource('/clinical-tasks', {
    search: ['title', 'description', 'patientName'],
    filters: ['patientId', 'assigneeId'],
    required: ['title'],
    defaults: { status: 'pending', priority: 'medium' },
    sample: clinicalTasks,
  });
});
