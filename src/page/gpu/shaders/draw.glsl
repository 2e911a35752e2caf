void main() {
  color = pictureColor();
}
