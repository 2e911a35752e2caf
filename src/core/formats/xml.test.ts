/*
 * Runs the parser on whole documents given as strings. One rich document must come out as the
 * expected tree, and a table of malformed ones must be refused, as must two whose entities
 * multiply. The error message is the same throughout, so a row proves that its text is refused,
 * not which check refused it.
 */
import { describe, expect, it } from 'vitest';
import { parseXml } from './xml.ts';

describe('an XML document', () => {
  it('is read into elements and attributes', () => {
    const root = parseXml(`<?xml version="1.0" encoding="UTF-8"?>
      <!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://example.com/svg.dtd" [
        <!ENTITY ns "http://www.w3.org/2000/svg"> <!ENTITY % outside SYSTEM "file:///etc/passwd">
        <!-- an apostrophe's no quote here --> <!ATTLIST a b CDATA "> ]">
        <!ENTITY copy '&#169;'>
      ]>
      <!-- a > b --><svg xmlns="&ns;" title='&lt;"&amp;&#x41;&copy;'><a:b c = "1
2"/>text &amp; more<![CDATA[ </svg> ]]><?do <x> ?></svg>
    `);
    expect(root.name).toBe('svg');
    expect([...root.attributes]).toEqual([
      ['xmlns', 'http://www.w3.org/2000/svg'],
      ['title', '<"&A©'],
    ]);
    // The line break inside the quotes of c counts as a space, and the instruction behind the
    // character data leaves no trace.
    expect(root.children).toEqual([
      { name: 'a:b', attributes: new Map([['c', '1 2']]), children: [], text: '' },
    ]);
    expect(root.text.trim()).toBe('text & more </svg>');
  });

  it.each([
    ['nothing', ''],
    ['text alone', 'svg'],
    ['an element that stays open', '<a><b></b>'],
    ['elements that overlap', '<a><b></a></b>'],
    ['two roots', '<a/><b/>'],
    ['text behind the root', '<a/>b'],
    ['an attribute twice', '<a b="1" b="2"/>'],
    ['an attribute without quotes', '<a b=1/>'],
    ['attributes without a space', '<a b="1"c="2"/>'],
    ['a bare ampersand', '<a b="1 & 2"/>'],
    ['an unknown entity', '<a>&nbsp;</a>'],
    ['a character that is none', '<a>&#0;</a>'],
    ['an open comment', '<a><!-- </a>'],
    ['a declaration that comes late', ' <?xml version="1.0"?><a/>'],
    ['an open document type', '<!DOCTYPE a [ <a/>'],
    ['a file in place of a text', '<!DOCTYPE a [<!ENTITY x SYSTEM "file:///etc/passwd">]><a>&x;</a>'],
  ])('is refused with %s', (_, text) => {
    expect(() => parseXml(text)).toThrow('Malformed XML');
  });

  it('can’t grow by its entities', () => {
    // Falls at the first reference: e20 is kept as "&e19;&e19;", and an entity that holds an
    // ampersand may not be used.
    const nested = Array.from({ length: 20 }, (_, i) => `<!ENTITY e${i + 1} "&e${i};&e${i};">`).join('');
    const bomb = `<!DOCTYPE a [<!ENTITY e0 "lol">${nested}]><a>&e20;</a>`;
    expect(() => parseXml(bomb)).toThrow('Malformed XML');
    // Plain text passes that check, so here the total decides: the eleventh reference makes
    // 1100000 characters, past the 1048576 allowed.
    const long = 'x'.repeat(100_000);
    expect(() => parseXml(`<!DOCTYPE a [<!ENTITY e "${long}">]><a b="${'&e;'.repeat(1000)}"/>`)).toThrow(
      'Malformed XML',
    );
  });
});
