import { expect, test } from 'vitest';
import { liveMdxToolbarControlDefinitions } from './component-controls.js';

const states = (component: string, attributes: Record<string, string>) =>
  liveMdxToolbarControlDefinitions(component, attributes).map((control) =>
    control.kind === 'toggle' ? control.pressed : control.value,
  );

test.each([
  [
    'DataTable',
    { search: ' Yes ', freeze: 'on', stickyHeader: 'false', sticky: 'true' },
    [true, true, false, false],
  ],
  ['Chart', { type: ' BAR ', labels: 'off' }, ['bar', true]],
  ['Chart', { type: 'pie', labels: 'None' }, ['', false]],
  ['DecisionBox', { decisionStatus: 'Accepted' }, ['accepted']],
  ['DecisionBox', { status: '', decisionStatus: 'accepted' }, ['']],
  ['Timeline', { status: 'accepted' }, []],
])('a %s with %j shows %j', (component, attributes, expected) => {
  expect(states(component, attributes)).toEqual(expected);
});
