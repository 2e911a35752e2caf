/** The editor page's entry: brings in the styles and installs each part of the page in order. */
import './styles.ts';
