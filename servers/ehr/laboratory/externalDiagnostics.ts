import { answer, refuse } from '#servers/kit/answers';
import { routes } from '#servers/kit/routes';

const PROVIDERS = [
  { id: 'pacific-path', name: 'Pacific Pathology', providerType: 'lab', veltoConnected: true },
  { id: 'port-imaging', name: 'Port Imaging Centre', providerType: 'imaging', veltoConnected: false },
];

const item = (
  id: string,
  name: string,
  domain: string,
  localCode: string,
  price: number,
  questions?: string[],
) => ({
  ...{ id, name, domain, localCode, price },
  standardSystem: domain === 'lab' ? 'LOINC' : 'DICOM',
  standardCode: `${localCode}-0`,
  aoeRequired: questions !== undefined,
  aoeQuestions: questions,
});

const CATALOGUES: Record<string, ReturnType<typeof item>[]> = {
  'pacific-path': [
    item('pp-1', 'Thyroid function', 'lab', 'TFT', 45),
    item('pp-2', 'HbA1c', 'lab', 'HBA1C', 30),
    item('pp-3', 'Lipid profile', 'lab', 'LIPID', 38, ['Fasting for how many hours?']),
    item('pp-4', 'Histology of a biopsy', 'lab', 'HISTO', 160, ['Site of the biopsy', 'Clinical question']),
  ],
  'port-imaging': [
    item('pi-1', 'MRI of the brain', 'imaging', 'MRBRAIN', 900, ['Implants or pacemaker?']),
    item('pi-2', 'Mammography', 'imaging', 'MAMMO', 180),
  ],
};

export default routes(ehr => {
  ehr.get('/external-diagnostics/orderable-providers', () => PROVIDERS);
  ehr.get(
    '/external-diagnostics/orderable-providers/:id/catalog',
    ({ params }) => CATALOGUES[params.id] ?? [],
  );
  ehr.post('/external-diagnostics/orders', ({ table, body, user, facilityId }) => {
    const { providerId, items, consentConfirmed } = body;
    const offered = CATALOGUES[String(providerId)] ?? refuse(404, 'This provider takes no orders');
    if (!consentConfirmed) refuse(422, 'The patient has to consent first');
    const wanted = (items as { catalogItemId: string; aoeAnswers?: object }[]).map(
      ({ catalogItemId, aoeAnswers }) => {
        const found = offered.find(({ id }) => id === catalogItemId);
        return { ...(found ?? refuse(422, 'This provider does not offer that')), aoeAnswers };
      },
    );
    const order = table('diagnostic-orders').add({
      ...body,
      items: wanted,
      status: 'ordered',
      placerOrderNumber: `EX-${String(1_000 + table('diagnostic-orders').size)}`,
      providerName: PROVIDERS.find(({ id }) => id === providerId)?.name,
      orderingClinicianName: `${String(user.firstName)} ${String(user.lastName)}`,
      facilityId,
    });
    return answer({ success: true, data: order }, 201);
  });
  ehr.get('/external-diagnostics/orders', ({ table, query }) =>
    table('diagnostic-orders').by('patientId', query.patientId),
  );
});
