/** For tests: the shape panel's markup as the page has it, with every section open. */
import shapePanel from './shape-panel.html?raw';

const parts = import.meta.glob<string>('../appearance/*.html', {
  query: '?raw',
  import: 'default',
  eager: true,
});

export const shapePanelMarkup = shapePanel
  .replace(/<!--join editors\/appearance\/(\S+) (.+?)-->/g, (_, file, given) => {
    const values = new Map<string, string>(given.split(' ').map((pair: string) => pair.split('=')));
    return parts[`../appearance/${file}`]!.replace(/%(\w+)%/g, (_whole, name) => values.get(name)!);
  })
  .replaceAll('<details', '<details open');
