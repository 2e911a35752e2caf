/** The build puts a text file in the place of its import. */
declare module '*.md?raw' {
  const text: string;
  export default text;
}
